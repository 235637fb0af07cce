/**
 * Holds the English placeholder of the period select, read as fin.periodPicker.placeholder.
 */
export default { placeholder: 'Select period' }
