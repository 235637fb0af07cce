/**
 * Holds the contract template title, a two-part key that makes contractTemplate a flat module in
 * locales.test.ts.
 */
export default {
  title: '合同模板',
}
