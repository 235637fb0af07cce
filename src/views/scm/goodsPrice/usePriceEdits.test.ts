/*
 * Tests the price edits on a page of two goods with two price levels: what counts as a change, how
 * filling calculates, and what saving does with typed prices. The server is played by
 * `stored.rows`, which a test replaces when a colleague has changed something, and by the function
 * given to `save`, which may answer, fail or type another price on the way.
 */
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import type { GoodsPrice } from '@/api/scm/pricing'
import { modal } from '@/ui'
import { usePriceEdits } from './usePriceEdits'

function grid() {
  const rows = ref([
    { id: 1, code: 'M1', refCost: 7.3333, retailPrice: '12.50', wholesalePrice1: 9 },
    { id: 2, refCost: null, retailPrice: null, wholesalePrice1: 4 },
  ] as unknown as GoodsPrice[])
  const levels = ref([
    { field: 'retailPrice', name: '零售价' },
    { field: 'wholesalePrice1', name: '批发价' },
  ] as const)
  // Gives out copies, so that what the server has stays apart from the rows on the page. It is
  // looked up at each read, which lets a test swap it after the edits were set up.
  const stored = { rows: () => rows.value.map((row) => ({ ...row })) }
  const edits = usePriceEdits(rows, levels, async () => stored.rows())
  return { ...edits, stored, first: rows.value[0]!, second: rows.value[1]! }
}

it('sends only the cells that differ, a cleared one as null', () => {
  const { setPrice, changes, first, second } = grid()
  // The loaded price is the text '12.50'. It is compared as a number, so typing 12.5 is no change.
  setPrice(first, 'retailPrice', 12.5)
  setPrice(second, 'wholesalePrice1', null)
  expect(changes.value).toEqual([{ id: 2, wholesalePrice1: null }])
})

// 80 % of the retail price 12.5 is 10, and the cost 7.3333 plus 15 % is 8.433295, rounded to
// 8.4333. The second row has neither a cost nor a retail price and stays as it is.
it.each([
  ['retail', 80, 10],
  ['cost', 15, 8.4333],
] as const)('fills from %s and skips the rows without one', (mode, percent, wholesalePrice1) => {
  const { fill, changes } = grid()
  fill('wholesalePrice1', mode, percent)
  expect(changes.value).toEqual([{ id: 1, wholesalePrice1 }])
})

it('keeps what was typed while saving', async () => {
  const { setPrice, save, changes, first, second } = grid()
  setPrice(first, 'retailPrice', 13)
  setPrice(second, 'retailPrice', 5)
  // 12.5 is typed while 13 is on its way. It equals the price first loaded, but 13 is now the
  // stored one, so 12.5 must remain as a change.
  await save(async () => setPrice(first, 'retailPrice', 12.5))
  expect(changes.value).toEqual([{ id: 1, retailPrice: 12.5 }])
})

it.each([
  ['onOk', true, [{ id: 1, retailPrice: 13, wholesalePrice1: 8 }]],
  ['onCancel', false, [{ id: 1, retailPrice: 13, wholesalePrice1: 8 }]],
  ['other', false, [{ id: 1, wholesalePrice1: 8 }]],
] as const)('asks about a price that a colleague has changed, too: %s', async (answer, mayBeSent, left) => {
  const { setPrice, save, changes, stored, first, second } = grid()
  const send = vi.fn(async () => Promise.reject(new Error('refused')))
  setPrice(first, 'retailPrice', 13)
  setPrice(first, 'wholesalePrice1', 8)
  const asked = vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
    // This answer drops the typed 13 for the colleague's 14, so only the wholesale price is left
    // as a change.
    if (answer === 'other') settings.other!.onClick()
    else settings[answer]!()
    return () => {}
  })
  stored.rows = () => [
    { ...first, retailPrice: 14 },
    { ...second, retailPrice: 5 },
  ]
  await save(send).catch(() => undefined)
  expect([send.mock.calls.length > 0, changes.value]).toEqual([mayBeSent, left])
  expect(asked.mock.lastCall![0].content).toContain('M1 零售价')
})

it('shows a price that a colleague has stored while the user was asked about another one', async () => {
  const { setPrice, save, stored, first } = grid()
  setPrice(first, 'retailPrice', 13)
  let retailPrice = 14
  stored.rows = () => [{ ...first, retailPrice }]
  const asked = vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
    // The price changes again while the question is open, so an answer about 14 can't stand for 15
    // and a second question is expected.
    retailPrice = 15
    settings.onOk!()
    return () => {}
  })
  await save(async () => undefined)
  expect(asked).toHaveBeenCalledTimes(2)
})

it('takes back a price whose save had no answer', async () => {
  const { setPrice, save, stored, first, second } = grid()
  setPrice(first, 'retailPrice', 13)
  await save(() => Promise.reject(new Error('504'))).catch(() => undefined)
  // The save did arrive although its answer was lost: 13 is stored while the row on the page still
  // has 12.5.
  stored.rows = () => [{ ...first, retailPrice: 13 }]
  setPrice(first, 'retailPrice', 12.5)
  setPrice(second, 'retailPrice', 5)
  const send = vi.fn(async () => undefined)
  await save(send)
  expect(send.mock.calls).toEqual([
    [
      [
        { id: 1, retailPrice: 12.5 },
        { id: 2, retailPrice: 5 },
      ],
    ],
  ])
})

it('sends the price of before once more after a lost answer', async () => {
  const { setPrice, save, changes, first } = grid()
  setPrice(first, 'retailPrice', 13)
  await save(() => Promise.reject(new Error('504'))).catch(() => undefined)
  setPrice(first, 'retailPrice', 12.5)
  // The typed price equals the row's again, yet it has to go out, as 13 may have been stored. Only
  // an answered save clears it.
  expect(changes.value).toEqual([{ id: 1, retailPrice: 12.5 }])
  await save(async () => undefined)
  expect(changes.value).toEqual([])
})
