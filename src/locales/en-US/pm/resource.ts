/**
 * Words the member workload page. Remaining hours shrink with progress: a task planned at 40 hours
 * and 25% done leaves 30.
 */
export default {
  tip: 'Member allocation across planning and in-progress projects (excluding members who left); over 100% means overloaded. Remaining hours = planned hours of open tasks × (1 - progress)',
  allDepts: 'All departments',
  overloaded: 'Overloaded',
  remainingHours: 'Remaining Hours',
  projects: 'Projects',
}
