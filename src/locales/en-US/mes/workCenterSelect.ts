/**
 * Holds the English placeholder of the work center select, read as
 * mes.workCenterSelect.placeholder.
 */
export default { placeholder: 'Select a work center' }
