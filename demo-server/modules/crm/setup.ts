/*
 * Declares the dictionaries of the crm module, which give the codes stored in its tables a Chinese
 * label. Each maps a code to a label, and a label may carry a display style after a bar, as in
 * 赢单|success. The code is what rows hold and what the other crm files compare with, so a label can
 * be reworded freely but a code cannot be renamed here alone.
 */
import { defineModule, dict } from '../../module.ts'

/**
 * Several keys are repeated in code: the opportunity stages in PROBABILITY, the ticket statuses in
 * TICKET_STEPS and the priorities in HOURS_TO_RESOLVE. A stage added only here would be refused by
 * changeStage, and a priority added only here would get the fallback of 48 hours. The stage,
 * status and priority dictionaries leave out the BUSINESS argument that the others pass.
 */
export default defineModule({
  name: 'crm',
  dicts: {
    crm_industry: dict(
      '行业',
      {
        MANUFACTURING: '制造业',
        ELECTRONICS: '电子',
        IT: '信息技术',
        RETAIL: '零售',
        ENERGY: '能源',
        LOGISTICS: '物流',
        MEDICAL: '医疗',
        GOVERNMENT: '政府机构',
        OTHER: '其他',
      },
      'BUSINESS',
    ),
    crm_source: dict(
      '客户来源',
      {
        WEBSITE: '官网',
        EXHIBITION: '展会',
        PHONE: '电话',
        REFERRAL: '转介绍',
        ADVERTISING: '广告',
        OTHER: '其他',
      },
      'BUSINESS',
    ),
    crm_customer_stage: dict('客户阶段', {
      POTENTIAL: '潜在|blue',
      INTENT: '意向|processing',
      DEAL: '已成交|success',
      LOST: '已流失',
    }),
    crm_lead_status: dict('线索状态', {
      NEW: '新线索|blue',
      FOLLOWING: '跟进中|processing',
      CONVERTED: '已转化|success',
      INVALID: '无效',
    }),
    crm_follow_method: dict(
      '跟进方式',
      { PHONE: '电话', VISIT: '拜访', WECHAT: '微信', EMAIL: '邮件', MEETING: '会议' },
      'BUSINESS',
    ),
    crm_opp_stage: dict('商机阶段', {
      INITIAL: '初步接洽|blue',
      NEEDS: '需求确认|cyan',
      PROPOSAL: '方案报价|geekblue',
      NEGOTIATION: '商务谈判|gold',
      WON: '赢单|success',
      LOST: '输单|error',
    }),
    crm_campaign_type: dict(
      '活动类型',
      { EXHIBITION: '展会', ONLINE: '线上推广', SEMINAR: '研讨会', EMAIL: '邮件营销', PROMOTION: '促销活动' },
      'BUSINESS',
    ),
    crm_campaign_status: dict('活动状态', {
      PLANNED: '计划中',
      ACTIVE: '进行中|processing',
      FINISHED: '已结束|success',
      CANCELED: '已取消',
    }),
    crm_ticket_type: dict(
      '工单类型',
      {
        CONSULT: '咨询|blue',
        COMPLAINT: '投诉|error',
        REPAIR: '维修|orange',
        RETURN: '退换货|volcano',
        SUGGESTION: '建议|cyan',
      },
      'BUSINESS',
    ),
    crm_ticket_priority: dict('工单优先级', {
      URGENT: '紧急|error',
      HIGH: '高|orange',
      MEDIUM: '中|blue',
      LOW: '低',
    }),
    crm_ticket_status: dict('服务工单状态', {
      OPEN: '待处理|warning',
      PROCESSING: '处理中|processing',
      RESOLVED: '已解决|success',
      CLOSED: '已关闭',
    }),
    crm_ticket_channel: dict(
      '受理渠道',
      { PHONE: '电话', EMAIL: '邮件', ONLINE: '在线', ONSITE: '现场' },
      'BUSINESS',
    ),
    crm_contract_status: dict('销售合同状态', {
      DRAFT: '草稿',
      APPROVING: '审批中|processing',
      COMPANY_SIGN: '待我方签署|warning',
      PARTY_SIGN: '待客户签署|gold',
      ACTIVE: '履行中|blue',
      COMPLETED: '已完成|success',
      TERMINATED: '已终止|error',
      CLOSED: '已关闭',
    }),
  },
})
