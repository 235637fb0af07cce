/*
 * Checks a mold's wear at its limits and how product names are matched to their ids, with the
 * material search replaced by a mock.
 */
import { expect, test, vi } from 'vitest'
import { listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { moldLifePercent, moldLifeState, productLabels } from './mold'

vi.mock('@/api/wms/material')

// At a warning ratio of 90, the shot from 899 to 900 brings the warning. Past the design life the
// percentage stays at 100, and without one it is undefined.
test.each([
  [899, 1000, 89.9, 'normal'],
  [900, 1000, 90, 'warning'],
  [1000, 1000, 100, 'exhausted'],
  [1200, 1000, 100, 'exhausted'],
  [2, 3, 66.7, 'normal'],
  [500, null, undefined, 'normal'],
])('%d of %s shots', (usedCount, designLife, percent, state) => {
  const wear = { usedCount, designLife, warnRatio: 90 }
  expect([moldLifePercent(wear), moldLifeState(wear)]).toEqual([percent, state])
})

test('a product whose name holds the separator shifts no label', async () => {
  const products = [
    { id: 1, name: '上盖、下盖组件' },
    { id: 2, name: '面板' },
  ] as MaterialOption[]
  vi.mocked(listMaterialOptions).mockImplementation(async (text = '') =>
    products.filter(({ name }) => name.includes(text)),
  )
  expect(await productLabels({ productIds: [2, 3], productNames: '面板、底座' })).toEqual(['面板', '底座'])
  // Two names for two ids pair up without a search, even for a product the list lacks.
  expect(listMaterialOptions).not.toHaveBeenCalled()

  // Splitting gives four pieces for three ids, so the names are looked up. Id 3 isn't found and
  // gets the substitute label, although its name was in the text.
  const labels = await productLabels({ productIds: [1, 2, 3], productNames: '上盖、下盖组件、面板、底座' })
  expect(labels).toEqual(['上盖、下盖组件', '面板', '已停用或已删除'])
})
