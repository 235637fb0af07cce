/**
 * Exports an empty table, so a lookup under it finds no text here.
 */
export default {}
