/**
 * Exports an empty table; the CRM texts are split into the tables of the crm folder.
 */
export default {}
