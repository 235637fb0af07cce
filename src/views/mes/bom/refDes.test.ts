/*
 * Pins how designator text is expanded, refused, compared between items and counted against a
 * quantity. Expected messages go through translate, so the cases check the reason and its argument
 * rather than any wording.
 */
import { expect, it } from 'vitest'
import { translate } from '@/utils/i18n'
import { parseRefDes, refDesFault, refDesHint } from './refDes'

// A single designator keeps its text, while a range is rebuilt from numbers: R08-R10 yields R8,
// yet a lone R08 stays R08. Repeats stay in the list.
it.each([
  ['r1, r2;R3、R4 R1', 'R1 R2 R3 R4 R1'],
  ['C1-C3，C5', 'C1 C2 C3 C5'],
  ['R1-2 R3～R4', 'R1 R2 R3 R4'],
  ['R08-R10 R08', 'R8 R9 R10 R08'],
  ['R9007199254740992-9007199254740993', 'R9007199254740992 R9007199254740993'],
])('reads %s', (text, list) => {
  expect(parseRefDes(text).list?.join(' ')).toBe(list)
})

it.each([
  ['R3-R1', 'refRange'],
  ['R1～C3', 'refPrefix'],
  ['R1A', 'refInvalid'],
  ['R0-R5000', 'refTooMany'],
  [`R${'1'.repeat(400)}-${'2'.repeat(400)}`, 'refTooMany'],
])('refuses %s', (text, reason) => {
  // The valid U1 in front shows that one bad piece discards the whole list and that the message
  // names just that piece.
  expect(parseRefDes(`U1 ${text}`)).toEqual({ error: translate(`mes.bom.${reason}`, { v: text }) })
})

it('refuses a designator that another item has, but not a repeat within one', () => {
  // R1-R5000 is the longest range that is accepted. "C1 ?" can't be read and so claims nothing,
  // which is why C1,C1 gets no fault.
  const items = ['R1-R5000', 'R2', 'C1,C1', 'C1 ?'].map((refDes) => ({ refDes }))
  const repeated = translate('mes.bom.refDup', { v: 'R2' })
  expect(items.slice(0, 3).map((item) => refDesFault(item, items))).toEqual([repeated, repeated, undefined])
})

it('warns only when a whole quantity differs from the count', () => {
  const warnings = [4, 3, 2.5, 0].map((qty) => refDesHint({ refDes: 'R1-R3', qty })?.warns)
  expect(warnings).toEqual([true, false, false, false])
})
