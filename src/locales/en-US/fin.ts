/**
 * Exports an empty table; the finance texts are in the tables of the fin folder.
 */
export default {}
