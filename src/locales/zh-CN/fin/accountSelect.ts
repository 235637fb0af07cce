/**
 * Search hint for picking an account by code or name.
 */
export default { placeholder: '搜索科目编码或名称' }
