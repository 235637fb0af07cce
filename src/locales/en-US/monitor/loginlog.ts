/**
 * Words the login log page, with separate questions for deleting one log, {n} logs or the whole
 * history.
 */
export default {
  id: 'ID',
  confirmDeleteN: 'Delete the {n} selected logs?',
  confirmDelete: 'Delete this log?',
  cleaned: 'Cleared',
  msg: 'Message',
  locationPlaceholder: 'e.g. Guangdong, Shenzhen',
  confirmClean: 'Clear all login logs? This cannot be undone',
}
