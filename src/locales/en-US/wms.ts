/**
 * Empty table; its path still puts "wms" into the module list of locales.test.ts.
 */
export default {}
