/**
 * Words the Gantt chart. monthFormat is a date pattern, not a label, and the leading space or
 * comma lets the two tip suffixes follow tip directly.
 */
export default {
  empty: 'No tasks yet',
  monthFormat: 'MMM YYYY',
  tip: '{name}: {start} ~ {end}, progress {progress}%',
  tipOverdue: ' (overdue)',
  tipPredecessor: ', predecessor: {name}',
  plan: 'Plan',
  done: 'Done',
  summary: 'Summary',
  today: 'Today',
}
