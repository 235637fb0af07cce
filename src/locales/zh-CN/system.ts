export default {
  user: {
    unassigned: '未分配',
    newPassword: '新密码',
  },
}
