/*
 * Walks through the admin's pages in portions of twelve, one test for each portion, and fails with
 * the faults the walker has gathered. The pages are listed while the file loads, since tests must
 * be declared before any of them runs.
 */
import { expect, test } from './fixtures'
import { pagesOf } from './walk/pages.ts'
import { SaveWalker } from './walk/saveWalker.ts'
import { switchAllOff } from './walk/switchedOff.ts'

/** Enough to be worth starting a server for. */
const PAGES_PER_TEST = 12

/** Without forms to find, nothing would ever fail. */
const WITH_FORM = 'hr/position/index'

const pages = pagesOf('admin')

test.use({ screenshot: 'off' })

for (let first = 0; first < pages.length; first += PAGES_PER_TEST) {
  const portion = pages.slice(first, first + PAGES_PER_TEST)
  test(`forms from ${portion[0]!.file}`, async ({ page, demo }) => {
    // Grows with the portion: twelve pages get twelve minutes.
    test.setTimeout(60_000 * portion.length)
    switchAllOff(demo.server.db)
    await demo.signIn(page, 'admin')
    const walker = new SaveWalker(page, demo.server)
    await walker.start()
    for (const entry of portion) await walker.walk(entry)
    // The empty stack leaves just the list of faults to read.
    if (walker.faults.length) throw Object.assign(new Error(`\n${walker.faults.join('\n')}`), { stack: '' })
    if (portion.some(({ file }) => file === WITH_FORM))
      expect(walker.tried).toContainEqual(expect.stringContaining(WITH_FORM))
  })
}
