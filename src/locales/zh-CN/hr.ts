/**
 * Employee account texts; the phone number doubles as the login name.
 */
export default {
  employee: {
    onboard: '办理入职',
    profiles: '员工档案',
    accountPermission: '员工账号与角色管理',
    resetPassword: '员工账号重置密码',
    phoneManaged: '手机号同时作为登录账号，请在员工档案中修改。',
  },
}
