/*
 * Pins down how raw stock document values become the texts on screen, and which types and
 * reversals are allowed. Tables of inputs go through one helper at a time and are compared with
 * exact texts, so the Chinese messages must be the ones in force. Only the expiry test sets a fake
 * clock, and the hook that runs after each test puts the real one back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  buildStockDocTypeOptions,
  calcAvailableQty,
  formatLocation,
  formatQty,
  getExpiryTag,
  getStockDocCategoryDict,
  isReversibleStockDoc,
  joinSerials,
  splitSerials,
  STOCK_DOC_KINDS,
  type StockDocKind,
} from './helpers'

afterEach(() => void vi.useRealTimers())

// Four decimals are kept: 1.00005 goes up to 1.0001, and -0.00001 rounds to a zero that must not
// keep its minus sign.
test.each([
  [null, '-'],
  [undefined, '-'],
  ['', '-'],
  [0, '0'],
  [2.5, '2.5'],
  ['12345.60', '12,345.6'],
  [1.23456, '1.2346'],
  [1.00005, '1.0001'],
  [-0.00001, '0'],
])('writes the quantity %s as %s', (value, text) => {
  expect(formatQty(value)).toBe(text)
})

test('takes the frozen part off what is there', () => {
  expect(calcAvailableQty({ qty: 5, frozenQty: 7 })).toBe(-2)
  expect(calcAvailableQty({ qty: '3' })).toBe(3)
})

test.each([
  ['2026-03-09', 'red', '已过期'],
  ['2026-03-10', 'orange', '0 天后到期'],
  ['2026-04-09', 'orange', '30 天后到期'],
  ['2026-04-10', undefined, undefined],
  [null, undefined, undefined],
])('flags the expiry date %s as %s', (date, color, text) => {
  // Eight hours ahead of UTC this is the last second of 10 March, so that day still counts as 0
  // days and 9 April as 30, the last to get a tag.
  vi.useFakeTimers({ now: new Date('2026-03-10T15:59:59Z') })
  const tag = getExpiryTag(date)
  expect([tag?.color, tag?.text]).toEqual([color, text])
})

test('reads serial numbers however they are separated', () => {
  // The ideographic space separates too, and the repeated A1 stays, since duplicates aren't
  // removed.
  expect(splitSerials('A1,A2，A3;A4；A5 A6\nA7\u3000A1')).toEqual('A1 A2 A3 A4 A5 A6 A7 A1'.split(' '))
  expect([splitSerials(' ,，; '), splitSerials(null), splitSerials(123)]).toEqual([[], [], ['123']])
  expect([joinSerials(['A', 'B']), joinSerials([]), joinSerials(null)]).toEqual(['A,B', undefined, undefined])
})

// ADDED_LATER has no entry in the source table and gets the general hint; transfers have no manual
// types, so even OTHER is disabled.
test.each<[StockDocKind, string, string | undefined]>([
  ['in', 'OTHER', undefined],
  ['in', 'CONSIGN_IN', undefined],
  ['in', 'PURCHASE', '由采购入库单自动生成'],
  ['in', 'ADDED_LATER', '由业务单据自动生成'],
  ['out', 'SCRAP', undefined],
  ['out', 'PRODUCTION', '由工单领料、补料自动生成'],
  ['transfer', 'OTHER', '由业务单据自动生成'],
])('offers for %s documents the type %s with the hint %s', (kind, value, hint) => {
  const option = { value, label: '类型' }
  const offered = hint ? { ...option, disabled: true, hint } : option
  expect(buildStockDocTypeOptions(kind, [{ ...option, color: 'red' } as typeof option])).toEqual([offered])
})

test('knows the dictionaries of each kind of document', () => {
  expect(STOCK_DOC_KINDS.out).toMatchObject({
    label: '出库单',
    typeLabel: '出库类型',
    typeDict: 'wms_out_type',
  })
  expect(STOCK_DOC_KINDS.transfer).toMatchObject({ label: '调拨单', warehouseLabel: '调出仓库' })
  expect(getStockDocCategoryDict('in', 'OTHER')).toBe('wms_in_category')
  expect(getStockDocCategoryDict('out', 'SCRAP')).toBe('wms_out_category')
  expect(getStockDocCategoryDict('in', 'SCRAP_IN')).toBeUndefined()
  expect(formatLocation('')).toBe('未指定')
})

test.each([
  [{ reversed: 0 }, true],
  [{}, true],
  [{ status: 'DRAFT' }, false],
  [{ sourceNo: 'PO1' }, false],
  [{ redOf: 7 }, false],
  [{ reversed: 1 }, false],
])('can reverse a completed document with %o: %s', (fields, reversible) => {
  expect(isReversibleStockDoc({ status: 'DONE', ...fields })).toBe(reversible)
})
