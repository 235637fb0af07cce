/**
 * Hint shown by the department picker before a choice.
 */
export default { placeholder: '选择部门' }
