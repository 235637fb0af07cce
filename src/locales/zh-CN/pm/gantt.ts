/**
 * Gantt texts; `tipOverdue` and `tipPredecessor` bring their own punctuation to follow `tip`, and
 * `monthFormat` is a date pattern.
 */
export default {
  empty: '还没有任务',
  monthFormat: 'YYYY 年 M 月',
  tip: '{name}：{start} ~ {end}，进度 {progress}%',
  tipOverdue: '（逾期）',
  tipPredecessor: '，前置：{name}',
  plan: '计划',
  done: '已完成部分',
  summary: '汇总任务',
  today: '今天',
}
