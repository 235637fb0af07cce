/**
 * Words employee onboarding, records and account permissions, and explains that changing the
 * mobile number also changes the login account.
 */
export default {
  employee: {
    onboard: 'Onboard',
    profiles: 'Employee Records',
    accountPermission: 'Manage Employee Accounts and Roles',
    resetPassword: 'Reset Employee Passwords',
    phoneManaged: 'The mobile number is also the login account. Change it in the employee record.',
  },
}
