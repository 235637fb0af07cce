/*
 * Checks that the correction preview follows its `id` prop: a late answer for an earlier id must
 * not replace the outcome for the current one, and a failed load leaves a button that loads again.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getCorrection, type AttendanceCorrection } from '@/api/hr/correction'
import { deferred } from '@/composables/testing'
import CorrectionWorkflowPreview from './CorrectionWorkflowPreview.vue'

vi.mock('@/api/hr/correction')

const correction = (id: number) => ({ id, correctionNo: `BK${id}` }) as AttendanceCorrection

test('shows the newest request asked for, and offers another try after a failure', async () => {
  const slow = deferred<AttendanceCorrection>()
  // Answers are handed out in call order: id 1 gets the promise that stays open and id 2 the
  // rejection, so the older request settles last.
  vi.mocked(getCorrection)
    .mockReturnValueOnce(slow.promise)
    .mockRejectedValueOnce(Object.assign(new Error('网络连接失败'), { handled: true }))
  const preview = mount(CorrectionWorkflowPreview, { props: { id: 1 } })
  await preview.setProps({ id: 2 })
  slow.resolve(correction(1))
  await flushPromises()
  expect(preview.text()).toContain('网络连接失败')

  vi.mocked(getCorrection).mockResolvedValueOnce(correction(2))
  await preview.get('button').trigger('click')
  await flushPromises()
  expect(preview.text()).toContain('BK2')
})
