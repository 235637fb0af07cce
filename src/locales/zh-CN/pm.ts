/**
 * Nothing to translate at this level; importers get an empty object.
 */
export default {}
