/**
 * Hint shown by the period picker before a choice.
 */
export default { placeholder: '选择期间' }
