/**
 * Project picker hint, kept apart for use across project pages.
 */
export default { selectProject: '选择项目' }
