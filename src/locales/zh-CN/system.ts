/**
 * Password reset texts; the tip warns that the old password stops working at once.
 */
export default {
  user: {
    generatePassword: '生成随机密码',
    resetPwd: '重置密码',
    resetPwdTitle: '重置密码：{name}',
    inputNewPassword: '请输入新密码',
    resetPwdTip: '重置后原密码立即失效，请将新密码告知本人。',
    unassigned: '未分配',
    newPassword: '新密码',
  },
}
