/**
 * Exports an empty table; the texts of this area are in the bi folder, such as bi/chart.
 */
export default {}
