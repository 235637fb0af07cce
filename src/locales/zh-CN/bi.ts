/**
 * Empty table of the bi module, whose texts stand in its folder, as in bi.chart.bar.
 */
export default {}
