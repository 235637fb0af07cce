/**
 * Exports an empty table, which the pages bundle still picks up under its path.
 */
export default {}
