/**
 * Maps chart kinds to labels, with the plain table as one of the kinds.
 */
export default {
  bar: 'Bar',
  line: 'Line',
  pie: 'Pie',
  table: 'Table',
}
