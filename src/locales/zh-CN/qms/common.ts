/**
 * Sampling plan texts: by AQL, a fixed sample with its acceptance number, or full inspection.
 */
export default {
  aql: 'AQL {aql} · 检验水平 {level}',
  fixed: '固定抽 {qty} 件，允收 {ac}',
  full: '全检',
  levelII: 'II（一般）',
}
