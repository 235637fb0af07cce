/*
 * Fills records from one choice after another and checks which fields the next choice may replace:
 * those that are empty or were filled in, but not those that somebody typed. What was filled in
 * has to be remembered through copies, merges and changes of measure.
 */
import { expect, it } from 'vitest'
import { reactive } from 'vue'
import { fillIn, filledIn, fillOver, isFree, restate } from './fillIn'
import { mergeEdits } from './mergeEdits'

interface Parcel {
  receiver?: string | null
  phone?: string | null
  label?: string
}
const first: Parcel = { receiver: '王', phone: '1' }
/**
 * The missing phone shows whether a number that the first choice filled in is taken back rather
 * than left beside the wrong receiver.
 */
const second: Parcel = { receiver: '李', phone: null }

it.each<[string, Parcel, typed: Parcel, Parcel]>([
  ['replaces or takes back what the last one has filled in', {}, {}, second],
  ['leaves what was typed over', {}, { phone: '9' }, { receiver: '李', phone: '9' }],
  ['fills what was emptied', {}, { receiver: '' }, second],
  ['leaves what was there before', { phone: '8' }, {}, { receiver: '李', phone: '8' }],
  ['replaces a usual value', filledIn({ phone: '0' }), {}, second],
])('the next choice %s', (_, before, typed, after) => {
  const parcel = reactive({ ...before })
  fillIn(parcel, first)
  // Spreads the record as a form would copy it; the copy must still know which values were filled
  // in.
  const copy = { ...Object.assign(parcel, typed) }
  fillIn(copy, second)
  expect(copy).toMatchObject(after)
  // Filling the copy must not reach back into the original. An emptied receiver stays '', as ??
  // replaces only null and undefined.
  expect(parcel.receiver).toBe(typed.receiver ?? '王')
})

it('knows what it has filled in after a colleague’s change has come in', () => {
  const before: Parcel & { remark?: string } = {}
  const own = { ...before }
  fillIn(own, first)
  // The merged value is a new object and must carry the knowledge along: the phone 1 can then
  // still be replaced by null.
  const { value } = mergeEdits({ before, own, now: { remark: '加急' } })
  fillIn(value, second)
  expect(value).toMatchObject({ ...second, remark: '加急' })
})

it('gives a name only with its value', () => {
  const own = { receiver: '赵', label: 'own' }
  expect(fillIn(own, { receiver: '王' }, { label: 'theirs' })).toBe(false)
  expect(own).toMatchObject({ receiver: '赵', label: 'own' })
  // Puts the receiver in although one was typed, and from then on it counts as filled in, so the
  // next choice may replace it together with its label.
  fillOver(own, { receiver: '王' })
  expect(fillIn(own, { receiver: '李' }, { label: 'theirs' })).toBe(true)
  expect(own.label).toBe('theirs')
})

it('leaves a value in another measure to whom it belongs', () => {
  const line = { price: 5, tax: 6 }
  fillOver(line, { price: 5 })
  // Both numbers are multiplied by 12, as from a piece to a dozen. The price was filled in and
  // stays free, while the tax still belongs to whoever typed it.
  restate(line, { price: 60, tax: 72 })
  expect(line).toMatchObject({ price: 60, tax: 72 })
  expect([isFree(line, 'price'), isFree(line, 'tax')]).toEqual([true, false])
})
