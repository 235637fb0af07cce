/**
 * Follow-up list texts; `nextPlan` starts with a comma because it continues `next`.
 */
export default {
  total: '共 {n} 条跟进',
  next: '下次跟进：{time}',
  nextPlan: '，{plan}',
  empty: '还没有跟进记录',
}
