/**
 * Empty table; its path still puts "aiColumn" into the module list of locales.test.ts.
 */
export default {}
