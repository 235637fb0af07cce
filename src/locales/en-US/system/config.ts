/**
 * Words the settings page; remark appends the full stop, so pass {remark} without one.
 */
export default {
  modified: 'Modified',
  unsaved: 'Unsaved',
  restoreDefault: 'Restore Default',
  remark: '{remark}.',
  default: 'Default: {value}',
  on: 'On',
  off: 'Off',
  empty: 'empty',
  saveN: 'Save ({n})',
}
