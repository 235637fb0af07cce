/**
 * Words the message list: read states, category filter, marking as read and the question before
 * deleting {n} messages.
 */
export default {
  unread: 'Unread',
  read: 'Read',
  allCategories: 'All categories',
  markRead: 'Mark as Read',
  markAllRead: 'Mark All as Read',
  confirmDeleteN: 'Delete the {n} selected messages?',
  message: 'Message',
  category: 'Category',
  time: 'Time',
  markedRead: 'Marked as read',
}
