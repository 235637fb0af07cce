/**
 * Hint shown by the work centre picker before a choice.
 */
export default { placeholder: '请选择工作中心' }
