import type { Router } from 'vue-router'
import { markHandled, showRequestError } from '@/api/client'
import { hasUnsavedForms } from '@/stores/unsavedForms'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'

const TRIED_KEY = 'tavora_release_tried'

/** Code that can't be fetched was either replaced by a new release, which is then loaded, or is a failed request. */
export function followNewReleases(router: Router): void {
  let destination: string | undefined
  router.beforeEach((to) => void (destination = router.resolve(to).href))
  router.afterEach(() => (destination = undefined))
  router.onError(() => (destination = undefined))

  addEventListener('vite:preloadError', ({ payload }) => {
    markHandled(payload).catch(() => undefined)
    void recover(destination)
  })
}

async function recover(destination: string | undefined) {
  // What is fetched ahead, while somebody reads, must not take the page away.
  const isAwaited = destination !== undefined || (navigator.userActivation?.isActive ?? true)
  const release = await publishedRelease()
  if (!release || release === releaseOf(document)) return showRequestError(translate('layout.networkError'))

  if (hasUnsavedForms() || !isAwaited || !isFirstTry(release)) {
    message.warning({ content: translate('layout.newRelease'), key: 'newRelease', duration: 8 })
  } else if (destination && destination !== location.pathname + location.search + location.hash) {
    location.assign(destination)
  } else {
    location.reload()
  }
}

/** Reads a page that is the application's wherever the home page is another site's. */
async function publishedRelease(): Promise<string | undefined> {
  try {
    const answer = await fetch('/login', { cache: 'reload', headers: { accept: 'text/html' } })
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
    sessionStorage.setItem(TRIED_KEY, attempt)
    return earlier === attempt || !earlier?.startsWith(`${release} `)
  } catch {
    return false
  }
}
