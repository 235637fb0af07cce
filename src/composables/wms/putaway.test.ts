/*
 * Drives the filling of putaway lines with a mocked server, first for which lines are asked about,
 * then for changes made while the answer is under way.
 */
import { expect, test, vi } from 'vitest'
import { suggestPutawayLocations } from '@/api/wms/location'
import { fillPutawayLocations } from './putaway'

vi.mock('@/api/wms/location')

test('fills only the lines that have a material and no location', async () => {
  // Answers match the asked lines by position: materials 2, 3 and 4 are asked, 12 goes to the
  // first, and both null and a missing third answer leave the location empty.
  const request = vi.mocked(suggestPutawayLocations).mockResolvedValue([{ locationId: 12 }, null])
  const lines = [
    { materialId: 1, toId: 5 },
    { materialId: 2, toId: 0, batchNo: 'B1' },
    { materialId: null, toId: null },
    { materialId: 3, toId: null, batchNo: '' },
    { materialId: 4, toId: null },
  ]
  expect(await fillPutawayLocations(() => 8, lines, 'toId')).toBe(1)
  expect(lines.map(({ toId }) => toId)).toEqual([5, 12, null, null, null])
  expect(request).toHaveBeenCalledWith({
    warehouseId: 8,
    lines: [
      { materialId: 2, batchNo: 'B1' },
      { materialId: 3, batchNo: null },
      { materialId: 4, batchNo: null },
    ],
  })

  request.mockClear()
  expect(await fillPutawayLocations(() => null, lines, 'toId')).toBe(0)
  expect(await fillPutawayLocations(() => 8, [{ materialId: 1, locationId: 5 }])).toBe(0)
  expect(request).not.toHaveBeenCalled()
})

test('leaves alone what is chosen before the suggestions come', async () => {
  // The choice runs inside the mocked request, so after the lines' state was noted and before the
  // answer is used.
  const choosing = (choose: () => void) =>
    vi.mocked(suggestPutawayLocations).mockImplementationOnce(async () => {
      choose()
      return [{ locationId: 12 }, { locationId: 13 }, { locationId: 14 }]
    })
  const lines = [1, 2, 3].map((materialId) => ({ materialId, locationId: null as number | null }))
  choosing(() => {
    lines[0]!.locationId = 5
    lines[1]!.materialId = 9
  })
  expect(await fillPutawayLocations(() => 8, lines)).toBe(1)
  // The first keeps the user's 5, the second has another material than the one asked about, the
  // third takes 14.
  expect(lines.map(({ locationId }) => locationId)).toEqual([5, null, 14])

  let warehouseId = 8
  choosing(() => (warehouseId = 7))
  // Undefined rather than 0 tells a dropped answer from one that filled nothing.
  expect(await fillPutawayLocations(() => warehouseId, lines)).toBeUndefined()
  expect(lines[1]!.locationId).toBeNull()
})
