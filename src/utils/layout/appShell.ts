/** Whether the client runs inside the Android shell app's web view. */
export const appShell = navigator.userAgent.includes('TavoraApp/')

export interface AppVersion {
  versionName: string
  versionCode: number
}

const UPDATE_READY = 'tavora:app-update-ready:'
const MAX_MESSAGE = 300

/** The version that the shell app reports, or nothing when the message tells something else. */
export function parseAppUpdateReady(text: unknown): AppVersion | null {
  if (typeof text !== 'string' || text.length > MAX_MESSAGE || !text.startsWith(UPDATE_READY)) return null
  try {
    const { versionName, versionCode } = JSON.parse(text.slice(UPDATE_READY.length)) as AppVersion
    const isNamed = typeof versionName === 'string' && /^[A-Za-z\d][\w.+-]{0,63}$/.test(versionName)
    const isNumbered = Number.isSafeInteger(versionCode) && versionCode >= 1 && versionCode <= 2_147_483_647
    return isNamed && isNumbered ? { versionName, versionCode } : null
  } catch {
    return null
  }
}
