/**
 * Holds no texts itself, but still gives importers an object.
 */
export default {}
