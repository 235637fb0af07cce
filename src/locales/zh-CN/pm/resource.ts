/**
 * Workload texts; by the tip's formula, 40 planned hours at 25% progress leave 30.
 */
export default {
  tip: '统计规划中、进行中项目的成员投入比例（已退出的不计），合计超过 100% 为超负荷；剩余工时 = 未完成任务的计划工时 × (1 - 进度)',
  allDepts: '全部部门',
  overloaded: '超负荷',
  remainingHours: '剩余工时',
  projects: '参与项目',
}
