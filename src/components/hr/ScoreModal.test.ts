/*
 * Mounts the scoring dialog against a mocked API and checks which scores it shows and sends. The
 * answers are queued per call, so a test decides which load gets which employee and when. Clicking
 * the primary button in the footer then shows whether a review goes out, and with what.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getAppraisal, reviewAppraisal, type Appraisal } from '@/api/hr/perf'
import { deferred } from '@/composables/testing'
import ScoreModal from './ScoreModal.vue'

vi.mock('@/api/hr/perf')

/**
 * With score at null, a number in the dialog can only come from the self score or from the user.
 */
const form = (employeeName: string, selfScore: number | null) =>
  ({
    employeeName,
    scores: [{ indicatorId: 1, indicatorName: '业绩', weight: 100, selfScore, score: null }],
  }) as Appraisal

async function save() {
  document.querySelector<HTMLElement>('.ant-modal-footer .ant-btn-primary')!.click()
  await flushPromises()
}

test("a late answer neither shows nor saves another person's scores", async () => {
  const late = deferred<Appraisal>()
  // The first load hangs until the test resolves it; the second one, for assessment 2, is answered
  // at once.
  vi.mocked(getAppraisal).mockReturnValueOnce(late.promise).mockResolvedValue(form('李四', 70))
  const dialog = mount(ScoreModal, { props: { open: true, appraisalId: 1 }, attachTo: document.body })
  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true, appraisalId: 2 })
  await flushPromises()
  // The answer for assessment 1 arrives last. If the dialog took it, 95 would be saved under the
  // id 2.
  late.resolve(form('张三', 95))
  await flushPromises()

  expect(document.body.textContent).toContain('李四')
  await save()
  expect(reviewAppraisal).toHaveBeenCalledExactlyOnceWith(2, {
    scores: [{ indicatorId: 1, score: 70 }],
    comment: null,
  })
})

test('nothing is sent while an indicator has no score', async () => {
  // Calls recorded by an earlier test would otherwise make the check for no call fail.
  vi.mocked(reviewAppraisal).mockClear()
  vi.mocked(getAppraisal).mockResolvedValue(form('张三', null))
  mount(ScoreModal, { props: { open: true, appraisalId: 1 }, attachTo: document.body })
  await flushPromises()
  await save()
  expect(document.body.textContent).toContain('张三')
  expect(reviewAppraisal).not.toHaveBeenCalled()
})

test('an assessment that arrives while its employee is scored is seen, and replaces no score', async () => {
  vi.mocked(reviewAppraisal).mockClear()
  // The self score is missing at first and is 92 on the next load.
  vi.mocked(getAppraisal).mockResolvedValueOnce(form('张三', null)).mockResolvedValue(form('张三', 92))
  mount(ScoreModal, { props: { open: true, appraisalId: 1 }, attachTo: document.body })
  await flushPromises()
  const input = document.querySelector<HTMLInputElement>('[aria-label=业绩]')!
  input.value = '70'
  input.dispatchEvent(new Event('input'))
  // The typed score is followed by a blur, as when a user leaves the field before saving.
  input.dispatchEvent(new Event('blur'))
  await save()
  // The first save brings the 92 into view and sends nothing; the second one sends the typed 70.
  expect(reviewAppraisal).not.toHaveBeenCalled()
  expect(document.body.textContent).toContain('92')
  await save()
  expect(vi.mocked(reviewAppraisal).mock.lastCall?.[1].scores).toEqual([{ indicatorId: 1, score: 70 }])
})
