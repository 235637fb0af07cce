/**
 * Empty table; its path still puts "workflow" into the module list of locales.test.ts.
 */
export default {}
