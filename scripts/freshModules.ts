import type { EvaluatedModules } from 'vite/module-runner'

declare global {
  var __vitest_worker__: { evaluatedModules: EvaluatedModules }
}

/*
 * Test files run one after another in the same process, because the browser environment and the libraries
 * take longer to load than most of them take to run. Our own modules start afresh in each, and so does what
 * a file has put in their place.
 */
globalThis.__vitest_worker__.evaluatedModules.clear()
