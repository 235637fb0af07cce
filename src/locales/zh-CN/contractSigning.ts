/**
 * Empty table; its path still puts "contractSigning" into the module list of locales.test.ts.
 */
export default {}
