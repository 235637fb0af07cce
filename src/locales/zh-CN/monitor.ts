/**
 * No texts at this level, just an empty default export.
 */
export default {}
