/*
 * Plays two people editing the same training's results: one types in the form while the other's
 * scores appear in the stored records. It checks that reloads merge the two and that a save does
 * not overwrite what came in between.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as api from '@/api/hr/training'
import { mountComposable } from '@/composables/testing'
import { message } from '@/ui'
import { useTrainees } from './trainees'

test('typed results outlast a failed reload, and a colleague’s results outlast the save', async () => {
  vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  // Stands for the server's records. The mock hands out clones, so typing into a line cannot
  // change them.
  let stored = [1, 2, 3].map((id) => ({ id, attended: 1, score: null as number | null, passed: null }))
  const list = vi
    .spyOn(api, 'listTrainingRecords')
    .mockImplementation(async () => structuredClone(stored) as never)
  const send = vi.spyOn(api, 'saveTrainingRecords').mockResolvedValue(undefined as never)
  const { result } = mountComposable(() => useTrainees(5, () => undefined))
  await flushPromises()
  result.lines.value[0]!.score = 88
  list.mockRejectedValueOnce(new Error('away'))
  vi.spyOn(console, 'error').mockReturnValueOnce(undefined)
  await result.loader.reload()
  // Record 2 gets its score elsewhere, while the 88 for record 1 is only typed. The next reload
  // must keep both.
  stored = stored.map((record) => (record.id === 2 ? { ...record, score: 70 } : record))
  await result.loader.reload()
  await flushPromises()
  expect(result.lines.value.map(({ score }) => score)).toEqual([88, 70, null])

  stored = stored.map((record) => (record.id === 3 ? { ...record, score: 60 } : record))
  // This save comes upon the new score of record 3 and sends nothing; the second one sends all
  // three.
  await result.save()
  expect(send).not.toHaveBeenCalled()
  await result.save()
  expect(send.mock.calls[0]![1].map(({ score }) => score)).toEqual([88, 70, 60])
})
