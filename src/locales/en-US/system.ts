export default {
  user: {
    unassigned: 'Unassigned',
    newPassword: 'New Password',
  },
}
