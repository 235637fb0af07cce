/** Whether the client runs inside the Android shell app's web view. */
export const appShell = navigator.userAgent.includes('TavoraApp/')
