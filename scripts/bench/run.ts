/*
 * Runs one benchmark case and gives back its measures. `runCase` starts a browser for the case and
 * calls `runOnce` until there are enough runs, each with a new server and page that are closed
 * before the next begins. The runs are then merged into one list of medians.
 */
import { chromium, type Browser } from '@playwright/test'
import { createServer } from '../../demo-server/server.ts'
import { CHROMIUM_ARGS, findChromium } from '../chromium.ts'
import { median, type Measure } from './measure.ts'
import { Visit, type Case } from './visit.ts'

const RUNS = Number(process.env.RUNS ?? 5)

async function tokenOf(url: string, username: string): Promise<string> {
  const { data: config } = await (await fetch(`${url}/api/auth/config`)).json()
  const answer = await fetch(`${url}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username, password: config.demoPassword }),
  })
  return (await answer.json()).data.token
}

async function runOnce(
  browser: Browser,
  dist: string,
  { run, user = 'admin', locale = 'zh-CN', phone }: Case,
) {
  const server = await createServer({ dist, port: 0 })
  const viewport = phone ? { width: 360, height: 740 } : { width: 1440, height: 900 }
  const page = await browser.newPage({ baseURL: server.url, locale, viewport, hasTouch: phone })
  try {
    // tsx marks functions with a helper that the page doesn't know.
    await page.addInitScript('globalThis.__name = (value) => value')
    // Only an omitted `user` becomes `admin`; null stays null and skips the sign-in.
    if (user) {
      const token = await tokenOf(server.url, user)
      // Init scripts run before the page's own, so the token is stored when the client starts.
      await page.addInitScript((value) => localStorage.setItem('kesto_erp_token', value), token)
    }
    const visit = new Visit(page, server)
    await run(visit)
    return visit.measures
  } finally {
    await page.close()
    await server.close()
  }
}

/** The medians of what a case measures in several runs, each with an empty cache. */
export async function runCase(dist: string, benchCase: Case): Promise<Measure[]> {
  const args = benchCase.heap ? ['--js-flags=--jitless --no-flush-bytecode'] : []
  const browser = await chromium.launch({ executablePath: findChromium(), args: [...CHROMIUM_ARGS, ...args] })
  try {
    const runs: Measure[][] = []
    // `heap` outranks the case's `runs`, which outranks `RUNS`.
    while (runs.length < (benchCase.heap ? 1 : (benchCase.runs ?? RUNS)))
      runs.push(await runOnce(browser, dist, benchCase))
    // Measures are matched by position, so a case has to record the same ones in the same order in
    // each run. Values of 90, 300, 100, 95 and 110 give 100.
    return runs[0]!.map((measure, index) => ({
      ...measure,
      name: `${benchCase.name}: ${measure.name}`,
      value: median(runs.map((run) => run[index]!.value)),
    }))
  } finally {
    await browser.close()
  }
}
