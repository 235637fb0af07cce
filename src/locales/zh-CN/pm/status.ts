/**
 * Project actions, each paired with a tip that tells what the new state allows or blocks.
 */
export default {
  start: '启动',
  startTip: '启动后开始记录实际开始日期，成员可以更新进度、填报工时',
  suspend: '暂停',
  suspendTip: '暂停后不能更新任务进度和领料',
  finish: '完成',
  finishTip: '完成后不能再填报工时、录入费用和领料',
  resume: '恢复',
  resumeTip: '恢复项目为进行中',
  close: '关闭',
  closeTip: '关闭后项目不能再修改',
}
