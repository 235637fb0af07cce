/**
 * An empty set of texts, valid to import as it is.
 */
export default {}
