/** The package's address when it is one of this site's own packages, else nothing: a wrong address is never linked. */
export function packageUrl(downloadUrl, origin = location.origin) {
  try {
    const url = new URL(String(downloadUrl), origin)
    const isOurs = url.origin === origin && url.pathname.startsWith('/downloads/')
    return isOurs && url.pathname.endsWith('.apk') ? url.href : undefined
  } catch {
    return undefined
  }
}

/** What is known of the current release; nothing when it can't be read, and the page's own texts stay. */
export async function loadRelease(address) {
  try {
    const answer = await fetch(address, { cache: 'no-store' })
    const release = answer.ok ? await answer.json() : undefined
    return typeof release === 'object' && release !== null ? release : undefined
  } catch {
    return undefined
  }
}
