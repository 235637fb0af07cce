/**
 * Maps upper-case feature codes to short labels; the keys must match the codes exactly.
 */
export default {
  CHAT: 'Chat',
  EXTRACT: 'Document extraction',
  CLEANSE: 'Data cleansing',
  REPORT: 'Reports',
  TEST: 'Connection tests',
}
