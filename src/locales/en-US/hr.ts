export default {
  employee: {
    accountPermission: 'Manage Employee Accounts and Roles',
    resetPassword: 'Reset Employee Passwords',
    phoneManaged: 'The mobile number is also the login account. Change it in the employee record.',
  },
}
