/**
 * Words the demand forecast page. A material and a month identify one quantity, so saving the pair
 * again replaces it; the replace question shows the existing {qty} and its {period}.
 */
export default {
  title: 'Demand Forecast',
  tip: 'One quantity per material and month; saving again replaces it. MRP runs can include them.',
  materialKeyword: 'Material code or name',
  add: 'New Forecast',
  month: 'Month',
  material: 'Material',
  qty: 'Forecast Qty',
  required: 'Enter the material, the month and the quantity',
  replace: 'This material already has a forecast of {qty} for {period}. Replace it?',
  confirmDelete: 'Delete this forecast?',
}
