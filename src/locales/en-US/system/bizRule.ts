/**
 * Words the business rule editor: a missing limit and the button that inserts a row.
 */
export default {
  unlimited: 'No limit',
  insertRow: 'Insert Row',
}
