/**
 * Empty table of the jxc module, whose texts stand in its folder, as in jxc.dim.DAY.
 */
export default {}
