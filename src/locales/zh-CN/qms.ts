/**
 * Carries no keys; the default export is an empty object.
 */
export default {}
