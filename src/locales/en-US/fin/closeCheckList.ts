/**
 * Gives the English wording for an empty check list, under fin.closeCheckList.empty.
 */
export default {
  empty: 'No check items',
}
