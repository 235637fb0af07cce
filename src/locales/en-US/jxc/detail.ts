/**
 * Titles the detail view: title needs a {name}, while titleAll works without one.
 */
export default {
  title: '{name} · Details',
  titleAll: 'Details',
  salesName: 'Sales details',
  purchaseName: 'Purchase details',
}
