/* These functions run inside the measured page, so they use nothing around them. */

export interface Marks {
  /** When the user last clicked or pressed a key. */
  inputAt: number
  /** When the frame that followed had been drawn. */
  drawnAt: Promise<number>
  /** When the selector that was last waited for had been drawn. */
  shownAt: Promise<number>
  waitFor: (selector: string) => void
}

declare global {
  var marks: Marks
}

export function installMarks(firstScreen: string): void {
  performance.setResourceTimingBufferSize(10_000)
  /** Called in a frame's callback: this task comes right after that frame, before answers that wait to be handled. */
  const afterPaint = (resolve: (time: number) => void) =>
    void scheduler.postTask(() => resolve(performance.now()), { priority: 'user-blocking' })
  globalThis.marks = {
    inputAt: 0,
    drawnAt: Promise.resolve(0),
    shownAt: Promise.resolve(0),
    waitFor(selector) {
      marks.shownAt = new Promise((resolve, reject) => {
        const end = performance.now() + 60_000
        const look = () => {
          if (document.querySelector(selector)?.getClientRects().length) afterPaint(resolve)
          else if (performance.now() > end) reject(new Error(`${selector} never showed.`))
          else requestAnimationFrame(look)
        }
        look()
      })
    },
  }
  const note = ({ timeStamp }: Event) => {
    marks.inputAt = timeStamp
    marks.drawnAt = new Promise((resolve) => requestAnimationFrame(() => afterPaint(resolve)))
  }
  for (const type of ['click', 'keydown']) addEventListener(type, note, true)
  marks.waitFor(firstScreen)
}

/** What the page had asked for when it showed. */
export async function trafficUntilShown() {
  const shownAt = await marks.shownAt
  const entries = performance
    .getEntries()
    .filter((entry) => entry instanceof PerformanceResourceTiming)
    .filter(({ startTime, transferSize }) => startTime < shownAt && transferSize > 0)
  const bytes = entries.reduce((sum, { transferSize }) => sum + transferSize, 0)
  return { ms: shownAt, requests: entries.length, kilobytes: bytes / 1024 }
}

export async function sinceAnswer(path: string): Promise<number> {
  const shownAt = await marks.shownAt
  const answer = (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).findLast(
    ({ name, responseEnd }) => new URL(name).pathname === path && responseEnd < shownAt,
  )
  if (!answer) throw new Error(`The rows showed without an answer of ${path}.`)
  return shownAt - answer.responseEnd
}

/** Scrolls whatever holds the element, as a quick hand on the wheel would. The browser reports tasks from 50 ms on. */
export async function longestTaskScrolling(element: Element): Promise<number> {
  const scrolls = (box: Element) =>
    box.scrollHeight > box.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(box).overflowY)
  let box: Element | null = element
  while (box && !scrolls(box)) box = box.parentElement
  box ??= document.documentElement
  const tasks: PerformanceEntry[] = []
  const observer = new PerformanceObserver((list) => tasks.push(...list.getEntries()))
  observer.observe({ type: 'longtask' })
  const start = box.scrollTop
  for (let frame = 0; frame < 90; frame += 1) {
    box.scrollTop += 120
    await new Promise(requestAnimationFrame)
  }
  await new Promise((resolve) => setTimeout(resolve, 100))
  tasks.push(...observer.takeRecords())
  observer.disconnect()
  if (box.scrollTop === start) throw new Error('Nothing scrolled.')
  return Math.max(0, ...tasks.map(({ duration }) => duration))
}
