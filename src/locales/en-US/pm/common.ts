/**
 * Holds the project select prompt used across project pages, as pm.common.selectProject.
 */
export default { selectProject: 'Select project' }
