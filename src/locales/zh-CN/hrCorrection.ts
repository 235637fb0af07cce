/**
 * Clock correction texts, with the approval states keyed by status code.
 */
export default {
  detailFailed: '无法读取申请详情，请重试',
  status: {
    APPROVING: '待审批',
    APPROVED: '已通过',
    REJECTED: '已驳回',
    CANCELED: '已撤回',
  },
}
