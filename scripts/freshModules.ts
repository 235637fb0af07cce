/**
 * Test files run one after another in the same process, because the browser environment and the libraries take longer to load
 * than most of them take to run. Our own modules start afresh in each, and so does what a file has put in their place.
 */
const { evaluatedModules } = (globalThis as unknown as RunnerState).__vitest_worker__
evaluatedModules.clear()

interface RunnerState {
  __vitest_worker__: { evaluatedModules: { clear: () => void } }
}
export {}
