/**
 * Settings page texts; `modified` and `unsaved` are separate states with separate labels.
 */
export default {
  modified: '已修改',
  unsaved: '未保存',
  restoreDefault: '恢复默认',
  remark: '{remark}。',
  default: '默认：{value}',
  on: '开启',
  off: '关闭',
  empty: '空',
  saveN: '保存（{n}）',
}
