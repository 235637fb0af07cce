/**
 * Describes sampling plans; fixed with 5 and 0 reads "Fixed sample 5 pcs, accept 0".
 */
export default {
  aql: 'AQL {aql} · Inspection level {level}',
  fixed: 'Fixed sample {qty} pcs, accept {ac}',
  full: '100% inspection',
  levelII: 'II (general)',
}
