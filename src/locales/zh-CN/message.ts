/**
 * Message centre texts; `confirmDeleteN` takes the number of selected messages.
 */
export default {
  unread: '未读',
  read: '已读',
  allCategories: '全部类别',
  markRead: '标为已读',
  markAllRead: '全部已读',
  confirmDeleteN: '删除选中的 {n} 条消息？',
  message: '消息',
  category: '类别',
  time: '时间',
  markedRead: '已标为已读',
}
