/**
 * Names the auxiliary dimensions and formats a period; the template pads nothing, so {mm} has to
 * arrive as "03", not "3".
 */
export default {
  periodText: '{year}-{mm}',
  aux: {
    dept: 'Department',
    customer: 'Customer',
    supplier: 'Supplier',
    project: 'Project',
    material: 'Inventory',
  },
}
