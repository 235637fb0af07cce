/**
 * No keys here; the empty object keeps the default import valid.
 */
export default {}
