import { defineConfig } from '@playwright/test'
import { CHROMIUM_ARGS, findShell } from './scripts/chromium.ts'

/** A journey is over before optimised code has paid for its making. */
const UNOPTIMISED = '--js-flags=--no-maglev --no-turbofan'

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results/all',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // A busy machine can make a step late; the end of a run names what needed its second try.
  retries: 1,
  // Generous, because other work may share the machine; speed is the benchmarks' business.
  timeout: 180_000,
  expect: { timeout: 20_000 },
  reporter: [['list']],
  use: {
    launchOptions: { executablePath: findShell(), args: [...CHROMIUM_ARGS, UNOPTIMISED] },
    contextOptions: { reducedMotion: 'reduce' },
    locale: 'zh-CN',
    viewport: { width: 1440, height: 900 },
    actionTimeout: 20_000,
    screenshot: 'only-on-failure',
  },
})
