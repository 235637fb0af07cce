/*
 * Checks that the rotating wall screens leave neither timers nor charts behind. A script installed
 * before the page loads replaces the timer functions and keeps a register in window.watched. The
 * case then fires the rotation timer by hand, measures the heap over full turns of the five
 * screens, and compares the register with its state at the start.
 */
import type { Case } from '../scripts/bench/visit.ts'

const SCREENS = ['factory', 'progress', 'warehouse', 'sales', 'quality']
/** So long that the screens turn only when the case says so. */
const INTERVAL = 3600

interface Watched {
  timers: Map<number, { tick: () => void; delay?: number }>
  /** A chart's layers stay alive as long as the library knows the chart. */
  layers: WeakRef<Element>[]
}
declare const watched: Watched

function watchTimers() {
  const timers: Watched['timers'] = new Map()
  // The real functions are kept, since the replacements below still have to start and stop the
  // timers.
  const { setInterval: start, clearInterval: stop } = window
  Object.assign(window, {
    watched: { timers, layers: [] },
    setInterval(tick: () => void, delay?: number) {
      const id = start(tick, delay)
      timers.set(id, { tick, delay })
      return id
    },
    clearInterval(id: number) {
      timers.delete(id)
      stop(id)
    },
  })
}

export default [
  {
    name: 'the screens over 500 rotations',
    heap: true,
    async run(visit) {
      const { page } = visit
      // The runner that compiles this file wraps named functions in a helper of its own.
      await page.addInitScript(`var __name = (each) => each; (${watchTimers.toString()})()`)
      await visit.open(`/screen/factory?rotate=${SCREENS.join()}&interval=${INTERVAL}`, 'canvas')

      async function rotate() {
        await page.evaluate((delay) => {
          // The canvases are noted before the turn, so those of the screen shown last are not in
          // the list. Weak references do not keep them alive by themselves.
          watched.layers.push(...[...document.querySelectorAll('canvas')].map((each) => new WeakRef(each)))
          watched.layers = watched.layers.filter((layer) => layer.deref())
          // The rotation timer is known by its delay: 3,600 s make 3,600,000 ms. Other timers are
          // left alone.
          for (const timer of watched.timers.values()) if (timer.delay === delay) timer.tick()
        }, INTERVAL * 1000)
        await page.waitForFunction(() => document.querySelector('canvas') !== null)
      }
      const counts = () =>
        page.evaluate(() => ({
          timers: watched.timers.size,
          charts: watched.layers.filter((layer) => layer.deref()).length,
        }))

      const first = await counts()
      await visit.heap(async () => {
        // A full turn ends on the screen where it began, so the heap is compared in like states.
        for (let turn = 0; turn < SCREENS.length; turn += 1) await rotate()
      })
      const last = await counts()
      visit.record('timers running', last.timers, '', first.timers)
      visit.record('charts of earlier screens still held', last.charts, '', 0)
    },
  },
] satisfies Case[]
