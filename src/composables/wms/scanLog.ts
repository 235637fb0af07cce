import { until } from '@vueuse/core'
import { ref, shallowRef, type ShallowRef } from 'vue'
import { isHandled } from '@/api/client'
import type { LocationOption } from '@/api/wms/location'
import { isRefused } from '@/utils/number'
import { copyOf, isSameContent } from '@/utils/sameContent'
import { materialText } from '@/utils/wms/helpers'
import {
  ignored,
  refused,
  withoutGoods,
  type MaterialScan,
  type ScanLine,
  type ScanResult,
  type ScanTip,
  type UnknownScan,
} from './scan'

/** What a sheet shows and saves. */
export interface ScanWork<Line extends ScanLine = ScanLine> {
  /** Null as long as it is still to be chosen. */
  warehouseId?: number | null
  lines: Line[]
  /** Whoever the next serial number belongs to. */
  current?: Line
  /** Where somebody works: what is scanned next lies there. */
  location?: Pick<LocationOption, 'id' | 'code'>
  /** Something didn't count, and what follows may belong to it. */
  missed?: Missed
}

interface Missed {
  /** Until something else counts or a card is tapped; empty when there were several. */
  code?: string
  type?: ScanResult['type']
  /** The shelf that was refused right after it: what waits belongs there. */
  shelf?: string
}

/** How codes count on a sheet. Nothing changes when goods are refused. */
export interface ScanRules<Work extends ScanWork> {
  location: (work: Work, location: LocationOption) => ScanTip
  material: (work: Work, scan: MaterialScan) => ScanTip
  /** A new one for the current line. A promise stands for something that must be asked first, and is noted in the scan. */
  serial: (work: Work, line: Work['lines'][number], scan: UnknownScan) => ScanTip | Promise<void>
  /** What else comes of an entry on a line's card. */
  onEntry?: (line: Work['lines'][number], field: string, work: Work) => void
  /** Where a tap on a line's card does more than choose it. */
  onTap?: (line: Work['lines'][number], work: Work) => void
}

interface Scan {
  code: string
  /** When it was read. */
  at: number
  /** Null when the look-up has failed. */
  answer?: ScanResult | null
}

interface HandAct<Work> {
  byHand: (work: Work) => void
  /** Something was entered there since then, and what that field held before. */
  entry?: { line: ScanLine; field: string; before: unknown; value: unknown; since: number }
}

interface Told {
  code: string
  tip: ScanTip
  missed?: Missed
  at: number
  /** When the shelf was read. */
  read: number
}

/** No scanner takes longer for a code, nor reads it twice by itself after that. */
const SCAN_TIME = 1000

/** The same line after the work was done anew. */
export const lineIn = <Work extends ScanWork>(
  { lines }: Work,
  { key }: ScanLine,
): Work['lines'][number] | undefined => lines.find((line) => line.key === key)

/**
 * Codes count in the order in which they were scanned, however late they are looked up. What is done by hand meanwhile is shown
 * at once, and done anew behind them. What is assigned to a line is an entry by hand.
 */
export function scanLog<Work extends ScanWork>(
  start: Work,
  rules: ScanRules<Work>,
  show: (tip: ScanTip) => void,
) {
  type Line = Work['lines'][number]
  /** Without what is still in `acts`. */
  let base = copyWork(start)
  let acts: (Scan | HandAct<Work>)[] = []
  /** Codes after this one wait for the end of a task. */
  let held: HandAct<Work> | undefined
  const work = shallowRef({ ...base, lines: [] }) as ShallowRef<Work>
  /** What the cards got last. */
  let shown = new Map<ScanLine['key'], { line: Line; card: Line }>()
  /** How many codes don't count yet. */
  const waiting = ref(0)
  /** Whether what was done by hand has codes before it that are still looked up. */
  const isBehind = ref(false)
  /** The last shelf and what was said to it, until anything else happens. */
  let last: Told | undefined

  /** The last entry may still be going on. */
  function play(isOver = false): void {
    for (let [act] = acts; act && act !== held; [act] = acts) {
      if ('code' in act ? !count(act) : act.entry && acts.length === 1 && !isOver) break
      if ('byHand' in act) {
        act.byHand(base)
        last = undefined
      }
      acts.shift()
    }
    const next = copyWork(base)
    for (const act of acts) if ('byHand' in act) act.byHand(next)
    waiting.value = acts.filter((act) => 'code' in act).length
    isBehind.value = Boolean(acts[0] && 'code' in acts[0])
    present(next)
  }

  /** False as long as something has to be asked. */
  function count(scan: Scan): boolean {
    const { code, answer, at } = scan
    if (answer === undefined) return false
    if (answer?.type === 'location' && last?.code === code && !isYes(last, at)) {
      base.missed = last.missed
      // Goods that belong there may not have been read.
      if (last.tip.ok && !base.location && at - last.read >= SCAN_TIME)
        show({ ...withoutGoods('mobile.common.nothingSince', { code }), shelf: code })
      else tell({ ...last, read: at })
      return true
    }
    const { missed } = base
    // It has become clear what that was, or it was goods, to which no others belong.
    if (answer && (missed?.code === code || (missed?.type === 'material' && answer.type === 'material')))
      base.missed = undefined
    // It would be counted into a number that isn't one.
    const faulty = base.lines.find(isRefused)
    const tip = faulty
      ? refused('mobile.common.mendFirst', { code, name: materialText(faulty) })
      : answer
        ? applyScan(base, answer, rules)
        : refused('mobile.common.notCounted', { code })
    if (tip instanceof Promise) {
      scan.answer = undefined
      void settle(
        scan,
        tip.then(() => answer!),
      )
      return false
    }
    note(tip, code, answer?.type)
    if (answer?.type === 'location')
      tell({ code, tip: { ...tip, shelf: code }, missed: base.missed, read: at })
    else {
      // A shelf that could not be looked up again is still the last one.
      if (last?.code !== code) last = undefined
      show(tip)
    }
    return true
  }

  function tell(told: Omit<Told, 'at'>): void {
    last = { ...told, at: performance.now() }
    show(told.tip)
  }

  function note({ ok, isHarmless, isQuestion }: ScanTip, code: string, type?: ScanResult['type']): void {
    const { missed } = base
    if (isHarmless) return
    if (type === 'location') {
      if (!ok) base.missed = { code, type, shelf: isQuestion && missed?.code ? code : undefined }
    } else if (ok) base.missed &&= { shelf: missed?.shelf }
    else if (missed?.code !== code) base.missed = missed ? { code: '' } : { code, type }
  }

  async function settle(scan: Scan, answer: Promise<ScanResult>): Promise<void> {
    try {
      scan.answer = await answer
    } catch (error) {
      if (!isHandled(error)) console.error(error)
      scan.answer = null
    }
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

  /** The last thing that was done, if that was an entry. */
  function lastEntry(): HandAct<Work>['entry'] {
    const last = acts.at(-1)
    return last && 'byHand' in last ? last.entry : undefined
  }

  function enter<Field extends keyof Line & string>(line: Line, field: Field, value: Line[Field]): true {
    const entry = lastEntry()
    // What is typed key by key is one entry.
    const isGoingOn = entry?.line.key === line.key && entry.field === field && !Array.isArray(value)
    const { before, since } = isGoingOn ? entry : { before: line[field], since: performance.now() }
    if (isGoingOn) acts.pop()
    const byHand = (next: Work) => {
      const own = lineIn(next, line)
      if (!own) return
      own[field] = Array.isArray(value) ? without(own[field], line[field], value) : value
      rules.onEntry?.(own, field, next)
    }
    act(byHand, { line, field, before, value, since })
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
    isBehind,
    act: (byHand: (work: Work) => void) => act(byHand),
    tap: (line: ScanLine) =>
      act((next) => {
        const own = lineIn(next, line)
        if (!own) return
        next.current = own
        next.missed &&= {}
        rules.onTap?.(own, next)
      }),
    async scan(code: string, lookUp: Promise<ScanResult>, fill?: (code: string) => ScanTip): Promise<void> {
      const scan: Scan = { code, at: performance.now() }
      const typed = lastEntry()
      // The scanner has typed it into the field, which has got back what it held.
      if (typed && Object.is(typed.value, typed.before) && scan.at - typed.since < SCAN_TIME) acts.pop()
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
    async inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
      const own = (held = { byHand: () => undefined })
      acts.push(own)
      try {
        play()
        await until(isBehind).toBe(false)
        return await task()
      } finally {
        if (held === own) held = undefined
        play()
      }
    },
    /** The document has changed: codes that are still looked up count on it as it is now. */
    change(change: (work: Work) => void): void {
      play(true)
      change(base)
      last = undefined
      base = copyWork(base)
      play()
    },
  }
}

/** The same shelf answers a question that has been seen. */
const isYes = ({ tip, at }: Told, now: number): boolean => Boolean(tip.isQuestion) && now - at >= SCAN_TIME

function applyScan<Work extends ScanWork>(
  work: Work,
  scan: ScanResult,
  rules: ScanRules<Work>,
): ScanTip | Promise<void> {
  const { lines, current, location, missed, warehouseId } = work
  if (scan.type === 'location') return rules.location(work, scan.location)
  const code = scan.type === 'material' ? scan.material.code : scan.code
  // It may be a shelf.
  if (scan.type === 'unknown' && warehouseId === null) return ignored('wms.common.selectWarehouseFirst')
  // What was missed may have been another shelf.
  if (missed && location)
    return (missed.type === 'material' ? refused : ignored)('mobile.common.locationAgain', { code })
  if (scan.type === 'material') return rules.material(work, scan)
  if (current?.serialEnabled !== 1 || scan.isNoSerial) return refused('mobile.common.unknownCode', { code })
  // It may be of goods that were missed.
  if (missed?.code !== undefined) return ignored('mobile.common.goodsAgain', { code })
  if (lines.some(({ serials, outdated }) => outdated === undefined && serials.includes(code)))
    return ignored('mobile.common.serialScanned', { code })
  return rules.serial(work, current, scan)
}

function copyWork<Work extends ScanWork>(work: Work): Work {
  const copy: Work = { ...copyOf({ ...work, lines: [] }), lines: work.lines.map(copyLine) }
  copy.current &&= lineIn(copy, copy.current)
  return copy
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
