import type { CodeFormat } from '../src/api/system/codeRule.ts'
import type { Text } from './answers.ts'
import { day } from './clock.ts'
import { loadedModules, type CodeRule } from './module.ts'
import { defineState, type Database } from './state.ts'
import { onUndo } from './undo.ts'

/** For a module's `codeRules`: `{ scm_purchase: codeRule(['采购订单', 'Purchase order'], 'PO') }`. */
export const codeRule = (name: Text, prefix: string, format: Partial<CodeFormat> = {}): CodeRule => ({
  name,
  prefix,
  dateFormat: 'YYYYMMDD',
  seqLength: 4,
  resetCycle: 'DAY',
  ...format,
})

/** What administrators have set in place of a rule's default, by key. */
export const customCodeFormats = defineState(() => new Map<string, CodeFormat>())

// Too large to be remembered for every request: `nextNo` takes its own change back.
const counters = defineState(() => new Map<string, number>(), { lasting: true })
const issued = defineState(() => new Set<string>(), { lasting: true })

export function codeRuleOf(db: Database, key: string): CodeRule {
  const declared = db(loadedModules).find(({ codeRules }) => codeRules?.[key])?.codeRules?.[key]
  if (!declared) throw new Error(`No module declares the code rule ${key}`)
  return { ...declared, ...db(customCodeFormats).get(key) }
}

const CYCLE_LENGTH = { DAY: 10, MONTH: 7, YEAR: 4, NEVER: 0 }

export function formatCode(
  { prefix, dateFormat, seqLength }: CodeFormat,
  date: string,
  count: number,
): string {
  const start = dateFormat.startsWith('YYYY') ? 0 : 2
  const digits = dateFormat === 'NONE' ? '' : date.replaceAll('-', '').slice(start, start + dateFormat.length)
  return prefix + digits + String(count).padStart(seqLength, '0')
}

/** The next number by a code rule, such as PO202601100003. None comes twice, however the rule is changed. */
export function nextNo(db: Database, key: string, date = day()): string {
  const rule = codeRuleOf(db, key)
  const cycle = `${key} ${date.slice(0, CYCLE_LENGTH[rule.resetCycle])}`
  const last = db(counters).get(cycle) ?? 0
  let count = last + 1
  while (db(issued).has(formatCode(rule, date, count))) count += 1
  const code = formatCode(rule, date, count)
  db(counters).set(cycle, count)
  db(issued).add(code)
  onUndo(() => {
    db(counters).set(cycle, last)
    db(issued).delete(code)
  })
  return code
}
