/**
 * Employee picker texts, for the search and for no match.
 */
export default { placeholder: '搜索工号或姓名', notFound: '没有匹配的员工' }
