/**
 * Empty table of the crm module, whose texts stand in its folder, as in crm.followup.target.
 */
export default {}
