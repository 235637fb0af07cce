/**
 * Words the dialog that records a follow-up; the next follow-up must lie later than the current
 * one.
 */
export default {
  method: '跟进方式',
  followTime: '跟进时间',
  content: '跟进内容',
  contentPh: '沟通内容、客户反馈、结论',
  nextTime: '下次跟进时间',
  nextPlan: '下次跟进计划',
  methodRequired: '请选择跟进方式',
  contentRequired: '请填写跟进内容',
  nextAfter: '下次跟进时间必须晚于本次跟进时间',
  saved: '跟进已记录',
}
