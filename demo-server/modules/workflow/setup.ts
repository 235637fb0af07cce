import { defineModule, dict } from '../../module.ts'

export default defineModule({
  name: 'workflow',
  dicts: {
    wf_category: dict(
      '流程分类',
      {
        PURCHASE: '采购|blue',
        SALES: '销售|green',
        INVENTORY: '库存|cyan',
        FINANCE: '财务|gold',
        OTHER: '其他',
        PRODUCTION: '生产|geekblue',
        HR: '人事|magenta',
        PROJECT: '项目|purple',
        ADMIN: '行政|orange',
        QUALITY: '质量|volcano',
      },
      'BUSINESS',
    ),
    wf_status: dict('流程状态', {
      RUNNING: '审批中|processing',
      APPROVED: '已通过|success',
      REJECTED: '已驳回|error',
      CANCELED: '已撤回',
    }),
    wf_task_action: dict('审批动作', {
      APPROVE: '同意|success',
      REJECT: '驳回|error',
      TRANSFER: '转办|blue',
    }),
  },
})
