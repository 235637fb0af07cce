/*
 * Supplies the labels for the coded values that quality records store, covering reports,
 * corrective actions, claims and sampling. Records keep the key and screens can look up its label.
 */
import { defineModule, dict } from '../../module.ts'

/**
 * The keys must stay equal to the codes used elsewhere: SCRAP, for example, is also a key of
 * DISPOSITIONS and the value tested in the approval flow. That process refers to qms_disposition
 * and qms_responsibility by name.
 */
export default defineModule({
  name: 'qms',
  dicts: {
    qms_ncr_source: dict('不合格来源', {
      INSPECTION: '检验|blue',
      PRODUCTION: '生产|cyan',
      CUSTOMER: '客户|volcano',
      OTHER: '其他',
    }),
    qms_disposition: dict('处置方式', {
      RETURN: '退货|orange',
      REWORK: '返工|blue',
      SCRAP: '报废|error',
      CONCESSION: '让步接收|warning',
      SORT: '挑选使用|purple',
    }),
    qms_responsibility: dict('责任方', {
      SUPPLIER: '供应商',
      PRODUCTION: '生产',
      DESIGN: '设计',
      OTHER: '其他',
    }),
    qms_ncr_status: dict('不合格处理状态', {
      OPEN: '待评审|warning',
      APPROVING: '审批中|processing',
      DONE: '已处置|success',
      CANCELLED: '已取消',
    }),
    qms_capa_source: dict('整改来源', {
      NCR: '不合格品|orange',
      COMPLAINT: '客户投诉|red',
      INTERNAL: '内部改进|blue',
      AUDIT: '审核|purple',
    }),
    qms_capa_status: dict('整改状态', {
      OPEN: '整改中|processing',
      VERIFYING: '待验证|warning',
      CLOSED: '已关闭|success',
    }),
    qms_claim_status: dict('质量索赔状态', {
      DRAFT: '待确认|warning',
      CONFIRMED: '已确认|success',
      CANCELLED: '已取消',
    }),
    qms_sampling_mode: dict('抽样方式', { FULL: '全检', FIXED: '固定数量', AQL: 'AQL 抽样' }),
  },
})
