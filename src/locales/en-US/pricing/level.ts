/**
 * Words the price column settings and the choice of a price level. Two enabled columns may not
 * share a name. In imports the level is a number, 0 for retail and 1 to 8 for wholesale, and it
 * applies when neither a customer price nor a price list price exists.
 */
export default {
  title: 'Price columns',
  tip: 'Set the display names of the retail and wholesale prices. Disabled columns are hidden in material forms, lists, import/export and price selection; prices already entered are kept.',
  level: 'Column',
  name: 'Display name',
  enabled: 'Enabled',
  nameRequired: 'Please enter the column name',
  nameTaken: 'Two enabled price columns have the name "{name}"',
  saved: 'Price columns saved',
  prices: 'Sales prices',
  priceLevel: 'Price level',
  priceLevelImport: 'Price level (0 retail, 1-8 wholesale)',
  priceLevelExtra: 'When there is no customer price or price list price, documents use this price column',
}
