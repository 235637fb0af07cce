/**
 * Empty table; its path still puts "portal" into the module list of locales.test.ts.
 */
export default {}
