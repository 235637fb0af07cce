/*
 * Checks that numbers follow their rule's format and reset cycle, and that no two modules declare
 * the same key.
 */
import { expect, it } from 'vitest'
import type { CodeFormat } from '../src/api/system/codeRule.ts'
import { loadModules } from './loadModules.ts'
import { loadedModules } from './module.ts'
import { codeRule, customCodeFormats, nextNo } from './numbers.ts'
import { createDatabase } from './state.ts'

it.each<[Partial<CodeFormat>, string]>([
  [{}, 'PO202612300001 PO202612310001 PO202701010001'],
  [{ dateFormat: 'YYMMDD', resetCycle: 'YEAR', seqLength: 3 }, 'PO261230001 PO261231002 PO270101001'],
  [{ dateFormat: 'NONE', resetCycle: 'NEVER', prefix: 'C-' }, 'C-0001 C-0002 C-0003'],
  [{ dateFormat: 'YYMM' }, 'PO26120001 PO26120002 PO27010001'],
])('numbers by the rule as changed to %o', (change, numbers) => {
  const db = createDatabase()
  const order = codeRule(['订单', 'Order'], 'PO')
  db(loadedModules).push({ name: 'shop', codeRules: { order } })
  db(customCodeFormats).set('order', { ...order, ...change })
  // The dates cross a day, then a year. In the YYMM case the daily reset starts again at 1 on the
  // 31st, but PO26120001 is already issued, so the count moves on to 2.
  const days = ['2026-12-30', '2026-12-31', '2027-01-01']
  expect(days.map((date) => nextNo(db, 'order', date)).join(' ')).toBe(numbers)
})

it('has one rule for each key', async () => {
  const keys = (await loadModules()).flatMap(({ codeRules = {} }) => Object.keys(codeRules))
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})
