/**
 * Words the brand label and the settings of the sales price columns. The tip promises that
 * disabling a column hides it from forms, lists and selection but keeps the prices already
 * entered.
 */
export default {
  goods: {
    brand: 'Brand',
  },
  level: {
    title: 'Price columns',
    tip: 'Set the display names of the retail and wholesale prices. Disabled columns are hidden in material forms, lists, import/export and price selection; prices already entered are kept.',
    level: 'Column',
    name: 'Display name',
    enabled: 'Enabled',
    nameRequired: 'Please enter the column name',
    saved: 'Price columns saved',
    prices: 'Sales prices',
  },
}
