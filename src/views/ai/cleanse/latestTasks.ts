/** The workspace's list. */
export const LATEST_TASKS = { current: 1, size: 30 }
