/**
 * Empty table of the pm module, whose texts stand in its folder, as in pm.gantt.today.
 */
export default {}
