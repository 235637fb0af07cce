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
  const edits = usePriceEdits(rows, levels)
  return { ...edits, first: rows.value[0]!, second: rows.value[1]! }
}

it('sends only the cells that differ, a cleared one as null', () => {
  const { setPrice, changes, first, second } = grid()
  setPrice(first, 'retailPrice', 12.5)
  setPrice(second, 'wholesalePrice1', null)
  expect(changes.value).toEqual([{ id: 2, wholesalePrice1: null }])
})

it.each([
  ['retail', 80, 10],
  ['cost', 15, 8.4333],
] as const)('fills from %s and skips the rows without one', (mode, percent, wholesalePrice1) => {
  const { fill, changes } = grid()
  fill('wholesalePrice1', mode, percent)
  expect(changes.value).toEqual([{ id: 1, wholesalePrice1 }])
})

it('keeps what was typed while saving', () => {
  const { setPrice, markSaved, changes, first, second } = grid()
  setPrice(first, 'retailPrice', 13)
  setPrice(second, 'retailPrice', 5)
  const sent = changes.value
  setPrice(first, 'retailPrice', 12.5)
  markSaved(sent)
  expect(changes.value).toEqual([{ id: 1, retailPrice: 12.5 }])
})

it.each([
  ['onOk', true, [{ id: 1, retailPrice: 13, wholesalePrice1: 8 }]],
  ['onCancel', false, [{ id: 1, retailPrice: 13, wholesalePrice1: 8 }]],
  ['other', false, [{ id: 1, wholesalePrice1: 8 }]],
] as const)('asks about a price that a colleague has changed, too: %s', async (answer, mayBeSent, left) => {
  const { setPrice, follow, changes, first, second } = grid()
  setPrice(first, 'retailPrice', 13)
  setPrice(first, 'wholesalePrice1', 8)
  const asked = vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
    if (answer === 'other') settings.other!.onClick()
    else settings[answer]!()
    return () => {}
  })
  const stored = [
    { ...first, retailPrice: 14 },
    { ...second, retailPrice: 5 },
  ]
  expect([await follow(async () => stored), changes.value]).toEqual([mayBeSent, left])
  expect(asked.mock.lastCall![0].content).toContain('M1 零售价')
})

it('shows a price that a colleague has stored while the user was asked about another one', async () => {
  const { setPrice, follow, first } = grid()
  setPrice(first, 'retailPrice', 13)
  let retailPrice = 14
  const asked = vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
    retailPrice = 15
    settings.onOk!()
    return () => {}
  })
  expect(await follow(async () => [{ ...first, retailPrice }])).toBe(true)
  expect(asked).toHaveBeenCalledTimes(2)
})
