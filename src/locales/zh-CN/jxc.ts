/**
 * An empty group: the object exists, but offers no keys.
 */
export default {}
