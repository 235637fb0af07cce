/**
 * Words the list that gathers follow-ups entered on customers, leads and opportunities.
 */
export default {
  target: '跟进对象',
  followBy: '跟进人',
  tip: '跟进在客户、线索和商机中填写，这里汇总全部记录',
  confirmDelete: '确定删除这条跟进记录？',
  content: '内容',
  method: '方式',
}
