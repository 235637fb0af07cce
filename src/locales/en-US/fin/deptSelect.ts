/**
 * Holds the English placeholder of the department select, read as fin.deptSelect.placeholder.
 */
export default { placeholder: 'Select department' }
