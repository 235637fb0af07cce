/**
 * Business rule editor texts, for a missing limit and inserting rows.
 */
export default {
  unlimited: '不限',
  insertRow: '插入行',
}
