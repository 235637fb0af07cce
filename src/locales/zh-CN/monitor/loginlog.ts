/**
 * Login log texts; clearing the whole log warns that it is final.
 */
export default {
  id: '编号',
  confirmDeleteN: '确定删除选中的 {n} 条日志？',
  confirmDelete: '确定删除该日志？',
  cleaned: '已清空',
  msg: '提示信息',
  locationPlaceholder: '如 广东、深圳、内网IP',
  confirmClean: '确定清空全部登录日志？此操作不可恢复',
}
