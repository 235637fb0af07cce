import { until } from '@vueuse/core'
import { ref, shallowRef, type ShallowRef } from 'vue'
import { isHandled } from '@/api/client'
import { isRefused } from '@/utils/number'
import { copyOf, isSameContent } from '@/utils/sameContent'
import { materialText } from '@/utils/wms/helpers'
import { refused, type ScanLine, type ScanResult, type ScanTip } from './scan'

/** What a sheet shows and saves. */
export interface ScanWork<Line extends ScanLine = ScanLine> {
  lines: Line[]
  /** Whoever the next serial number belongs to. */
  current?: Line
  /** The last goods didn't count, so that what follows them must not go to others. */
  hasMissed?: boolean
}

export interface ScanRules<Work extends ScanWork> {
  /**
   * How a code counts. It changes nothing when it refuses goods; a promise stands for something that must be asked first, and is
   * noted in the result.
   */
  apply: (work: Work, result: ScanResult) => ScanTip | Promise<void>
  /** What else comes of an entry on a line's card. */
  onEntry?: (line: Work['lines'][number], field: string, work: Work) => void
}

interface Scan {
  code: string
  /** Null when the look-up has failed. */
  answer?: ScanResult | null
  isAsking?: boolean
  /** What the user was told. */
  tip?: ScanTip
}

interface HandAct<Work> {
  byHand: (work: Work) => void
  /** Something was entered there since then, and what that field held before. */
  entry?: { line: ScanLine; field: string; before: unknown; since: number; isGone?: boolean }
}

/** No scanner takes longer for a code. */
const SCAN_TIME = 1000

/** The same line after the work was done anew. */
export const lineIn = <Work extends ScanWork>(
  { lines }: Work,
  { key }: ScanLine,
): Work['lines'][number] | undefined => lines.find((line) => line.key === key)

/**
 * The list of what was done on a sheet, in its order: codes with their answers, and what was done by hand. The work is done anew
 * from this list whenever something is added or answered, so that neither a late answer nor another document upsets it. What is
 * assigned to its lines is an entry by hand.
 */
export function scanLog<Work extends ScanWork>(
  base: Work,
  { apply, onEntry }: ScanRules<Work>,
  show: (tip: ScanTip) => void,
) {
  type Line = Work['lines'][number]
  let acts: (Scan | HandAct<Work>)[] = []
  /** Codes after this one wait for the end of a task. */
  let held: HandAct<Work> | undefined
  const work = shallowRef({ ...base, lines: [] }) as ShallowRef<Work>
  /** What the cards got last. */
  let shown = new Map<ScanLine['key'], { line: Line; card: Line }>()
  /** How many codes don't count yet. */
  const waiting = ref(0)
  const isBehind = ref(false)

  function play(): void {
    const next: Work = { ...copyOf({ ...base, lines: [] }), lines: base.lines.map(copyLine) }
    next.current &&= lineIn(next, next.current)
    const news: ScanTip[] = []
    const unread = new Set<Line>()
    let isHeld = false
    let isDue = false
    let rest = 0
    for (const act of acts) {
      if (act === held) isHeld = true
      if ('byHand' in act) {
        act.byHand(next)
        const { entry } = act
        const line = entry && lineIn(next, entry.line)
        if (line && isRefused(line)) unread.add(line)
        if (!entry || entry.isGone || line) continue
        entry.isGone = true
        news.push(refused('mobile.common.lineGone', { name: materialText(entry.line) }))
      } else if (isDue || isHeld || !count(next, act, news, unread)) {
        rest++
        isDue ||= !isHeld
      }
    }
    present(next)
    waiting.value = rest
    isBehind.value = isDue
    news.forEach(show)
  }

  /** False as long as something has to be asked. */
  function count(next: Work, scan: Scan, news: ScanTip[], unread: Set<Line>): boolean {
    const { code, answer, tip: told, isAsking } = scan
    if (answer === undefined || isAsking) return false
    const isShelf = answer?.type === 'location'
    // Goods that were refused have been put aside, whatever changes.
    let tip = told && !told.ok && !isShelf ? told : undefined
    // It would be counted into a number that isn't one.
    const faulty = [...unread].find(isRefused)
    if (faulty) tip ??= refused('mobile.common.mendFirst', { code, name: materialText(faulty) })
    if (!answer) tip ??= refused('mobile.common.notCounted', { code })
    if (!tip) {
      const outcome = apply(next, answer!)
      if (outcome instanceof Promise) {
        scan.isAsking = true
        void settle(scan, outcome)
        return false
      }
      tip = outcome
    }
    if (!isShelf && !tip.isHarmless) {
      next.hasMissed = !tip.ok
      if (next.hasMissed) next.current = undefined
    }
    if (!told || (told.ok && !tip.ok)) {
      scan.tip = tip
      news.push(told ? refused('mobile.common.noLonger', { code, reason: tip.text }) : tip)
    }
    return true
  }

  async function settle(scan: Scan, answer: Promise<ScanResult | void>): Promise<void> {
    try {
      scan.answer = (await answer) ?? scan.answer
    } catch (error) {
      if (!isHandled(error)) console.error(error)
      scan.answer = null
    }
    scan.isAsking = false
    play()
  }

  /** Only the cards of lines that have changed are drawn again. */
  function present(next: Work): void {
    const { current } = next
    const before = shown
    shown = new Map()
    next.lines = next.lines.map((line) => {
      const known = before.get(line.key)
      const same = known && isSameLine(known.line, line) ? known : { line, card: enterable(line) }
      shown.set(line.key, same)
      return same.card
    })
    next.current = current && lineIn(next, current)
    work.value = next
  }

  const enterable = (line: Line): Line =>
    new Proxy(line, { set: (_, field, value) => enter(line, field as keyof Line & string, value) })

  function enter<Field extends keyof Line & string>(line: Line, field: Field, value: Line[Field]): true {
    const last = acts.at(-1)
    const entry = last && 'byHand' in last ? last.entry : undefined
    // What is typed key by key is one entry.
    const isGoingOn = entry?.line.key === line.key && entry.field === field && !Array.isArray(value)
    const { before, since } = isGoingOn ? entry : { before: line[field], since: performance.now() }
    if (isGoingOn) acts.pop()
    const byHand = (next: Work) => {
      const own = lineIn(next, line)
      if (!own) return
      own[field] = Array.isArray(value) ? without(own[field], line[field], value) : value
      onEntry?.(own, field, next)
    }
    // A scanner types into the field, too, which then gets back what it held.
    if (Object.is(value, before) && performance.now() - since < SCAN_TIME) play()
    else act(byHand, { line, field, before, since })
    return true
  }

  function act(byHand: (work: Work) => void, entry?: HandAct<Work>['entry']): void {
    // During a save, nobody but the save itself does anything by hand.
    acts.splice(held ? acts.indexOf(held) : acts.length, 0, { byHand, entry })
    play()
  }

  play()
  return {
    work,
    waiting,
    act: (byHand: (work: Work) => void) => act(byHand),
    async scan(code: string, lookUp: Promise<ScanResult>, fill?: (code: string) => ScanTip): Promise<void> {
      const scan: Scan = { code }
      acts.push(scan)
      waiting.value++
      const forField = async () => {
        const result = await lookUp
        if (!fill || result.type !== 'unknown') return result
        acts = acts.filter((each) => each !== scan)
        show(fill(code))
        return result
      }
      await settle(scan, forField())
    },
    /** Runs when all codes so far have been looked up; those to come count afterwards. */
    async inTurn<Result>(task: (done: object) => Promise<Result>): Promise<Result> {
      const done = (held = { byHand: () => undefined })
      acts.push(done)
      try {
        play()
        await until(isBehind).toBe(false)
        return await task(done)
      } finally {
        if (held === done) held = undefined
        play()
      }
    },
    /** The document has changed. What was done until `done` is in it by now. */
    startFrom(changed: Work, done?: object): void {
      acts = acts.slice(acts.findIndex((each) => each === done) + 1)
      if (held === done) held = undefined
      base = changed
      play()
    },
  }
}

/** A count may have thousands of lines, which are flat but for their serial numbers. */
function copyLine<Line extends object>(line: Line): Line {
  const copy = { ...line } as Record<string, unknown>
  for (const name in copy) if (Array.isArray(copy[name])) copy[name] = [...copy[name]]
  return copy as Line
}

function isSameLine(one: object, other: object): boolean {
  const [before, now] = [one, other] as Record<string, unknown>[]
  for (const name in now) if (!isSameContent(before![name], now[name])) return false
  for (const name in before) if (!(name in now!)) return false
  return true
}

/** Serial numbers are only taken away by hand, while others may be on their way. */
const without = (own: unknown, before: unknown, left: unknown[]) =>
  (own as unknown[]).filter((each) => left.includes(each) || !(before as unknown[]).includes(each)) as never
