/**
 * Empty table of the qms module, whose texts stand in its folder, as in qms.common.full.
 */
export default {}
