/*
 * Replaces the list of cache keys with 10,000 made-up ones, from login:session:12000 to
 * login:session:21999, then measures the click on the first cache until its keys show, scrolling
 * through them and typing in the page's text box.
 */
import type { Case } from '../scripts/bench/visit.ts'

const CACHES = '.cache-names button'

export default [
  {
    name: '10,000 cache keys',
    async run(visit) {
      const { page } = visit
      await visit.answer('/monitor/cache/keys', () =>
        Array.from({ length: 10_000 }, (_, index) => `login:session:${12_000 + index}`),
      )
      await visit.open('/monitor/cache', CACHES)
      await visit.untilShown(
        'click to first keys',
        () => page.locator(CACHES).first().click(),
        '.cache-keys button',
      )
      await visit.scroll(page.locator('.cache-keys button'))
      await visit.keystroke(page.locator('main').getByRole('textbox'))
    },
  },
] satisfies Case[]
