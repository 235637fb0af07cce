import { START_LOCATION, type RouteLocationNormalized, type Router } from 'vue-router'
import { markHandled, showRequestError } from '@/api/client'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { wouldCutShort } from '@/utils/ongoing'

const TRIED_KEY = 'tavora_release_tried'

/** How long the answer to "is there a new release?" holds. */
const ANSWER_HOLDS = 5 * 60_000
/** A page waits no longer for that answer, unless a new release is known already. */
const PATIENCE = 300

/**
 * Windows stay open for days, so whoever goes to another page is given it in the newest release. The same happens when code can't
 * be fetched: a new release has replaced it, or the line was down, and browsers don't ask again for a file that has failed until
 * the page is loaded anew.
 */
export function followNewReleases(router: Router): void {
  let destination: string | undefined
  router.beforeEach((to) => void (destination = router.resolve(to).href))
  router.afterEach(() => (destination = undefined))
  router.onError(() => (destination = undefined))

  const isReplaced = releaseWatch()
  // The guards' own hook stands before this one: by now nothing is unsaved, or the user has agreed to lose it.
  router.beforeResolve(async (to, from) => {
    if (to.path === from.path || from === START_LOCATION || wouldCutShort()) return true
    const { href } = router.resolve(to)
    if (!(await isReplaced()) || wouldCutShort() || destination !== href) return true
    return loadAnew(router, to)
  })

  addEventListener('vite:preloadError', ({ payload }) => {
    markHandled(payload).catch(() => undefined)
    void recover(destination, router.currentRoute.value !== START_LOCATION)
  })
}

/** Asks the server now and then. Each reload follows an answer, since without a connection there would be no page at all. */
function releaseWatch(): () => Promise<boolean> {
  let askedAt = performance.now()
  let isKnown = false

  async function ask(): Promise<boolean> {
    const release = await publishedRelease()
    isKnown = release !== undefined && release !== releaseOf(document) && isFirstTry(release)
    return isKnown
  }

  return async () => {
    if (!isKnown && performance.now() - askedAt < ANSWER_HOLDS) return false
    askedAt = performance.now()
    const late = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false))
    return isKnown ? ask() : Promise.race([ask(), late])
  }
}

/** The history keeps the way here, so that Back leads to the page before. */
function loadAnew({ options: { history } }: Router, { fullPath }: RouteLocationNormalized): Promise<never> {
  if (history.createHref(fullPath) !== shownAddress()) history.push(fullPath)
  location.reload()
  // The page stays as it is until the browser has the new one.
  return new Promise(() => undefined)
}

const shownAddress = () => location.pathname + location.search + location.hash

/** Without a page on the screen, the loading screen offers the retry. */
async function recover(destination: string | undefined, isPageShown: boolean) {
  // What is fetched ahead, while somebody reads, must not take the page away.
  const isAwaited = destination !== undefined || (navigator.userActivation?.isActive ?? true)
  const release = await publishedRelease()
  if (!release) return showRequestError(translate('layout.networkError'))

  const isNew = release !== releaseOf(document)
  if (wouldCutShort() || !isAwaited || !(isNew ? isFirstTry(release) : isPageShown)) {
    const content = translate(isNew ? 'layout.newRelease' : 'layout.loadedInPart')
    message.warning({ content, key: 'newRelease', duration: 8 })
  } else if (destination && destination !== shownAddress()) {
    location.assign(destination)
  } else {
    location.reload()
  }
}

/** Reads a page that is the application's wherever the home page is another site's. */
async function publishedRelease(): Promise<string | undefined> {
  try {
    const headers = { accept: 'text/html' }
    const answer = await fetch('/login', { cache: 'reload', headers, signal: AbortSignal.timeout(5000) })
    return answer.ok
      ? releaseOf(new DOMParser().parseFromString(await answer.text(), 'text/html'))
      : undefined
  } catch {
    return undefined
  }
}

/** The entry script's name carries a hash of everything that it loads. */
function releaseOf(page: Document): string | undefined {
  return page.querySelector('script[type="module"][src]')?.getAttribute('src') ?? undefined
}

/**
 * A cache on the way may hand out the old page again; that must not become an endless round, so an attempt that can't be
 * remembered isn't made.
 */
function isFirstTry(release: string): boolean {
  const attempt = `${release} ${Math.floor(performance.timeOrigin)}`
  try {
    const earlier = sessionStorage.getItem(TRIED_KEY)
    if (earlier !== attempt && earlier?.startsWith(`${release} `)) return false
    sessionStorage.setItem(TRIED_KEY, attempt)
    return true
  } catch {
    return false
  }
}
