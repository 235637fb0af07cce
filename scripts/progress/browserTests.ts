/*
 * Passes Playwright's progress on through `tell`: the total at the start, then each test once its
 * result is final.
 */
import { basename } from 'node:path'
import type { Reporter } from '@playwright/test/reporter'
import { tell } from './tell.ts'

export default class BrowserTests implements Reporter {
  onBegin: Reporter['onBegin'] = (_config, suite) => void tell({ total: suite.allTests().length })
  onTestEnd: Reporter['onTestEnd'] = (test, { retry, status }) => {
    // A test that is expected to fail and does so counts as done without a failure.
    if (status === test.expectedStatus || status === 'skipped') return void tell({ done: 1 })
    // The second try may pass.
    if (retry < test.retries) return
    tell({ done: 1, failed: `${basename(test.location.file)}: ${test.title}` })
  }
  printsToStdio = () => false
}
