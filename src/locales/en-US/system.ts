export default {
  role: {
    discardTitle: 'Discard unsaved changes?',
    keepEditing: 'Keep Editing',
  },
  menu: {
    expandAll: 'Expand All',
    collapseAll: 'Collapse All',
  },
  user: {
    unassigned: 'Unassigned',
    newPassword: 'New Password',
  },
  im: {
    unbound: 'Not bound',
    unboundOk: 'Unbound',
  },
}
