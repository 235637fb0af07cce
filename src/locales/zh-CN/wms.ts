/**
 * Exports an empty object, so a lookup here finds no text.
 */
export default {}
