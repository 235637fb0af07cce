/**
 * Words resetting a user's password and warns that the old one stops working at once, so the new
 * one has to reach its owner.
 */
export default {
  user: {
    generatePassword: 'Generate a password',
    resetPwd: 'Reset Password',
    resetPwdTitle: 'Reset Password: {name}',
    inputNewPassword: 'Enter the new password',
    resetPwdTip: 'The old password stops working at once. Give the new one to its owner.',
    unassigned: 'Unassigned',
    newPassword: 'New Password',
  },
}
