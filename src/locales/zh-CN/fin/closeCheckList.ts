/**
 * Text for a closing check list that has no items.
 */
export default {
  empty: '没有检查项',
}
