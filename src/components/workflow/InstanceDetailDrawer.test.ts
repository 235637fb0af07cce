/*
 * Drives the drawer of an approval request as a user would: it is opened by its props, and its
 * buttons and dialog are found by their text. The API modules are mocked, and `answer` decides
 * what each load of the request returns, by default a running one that can be both approved and
 * withdrawn. `fillIn` needs a drawer that `openView` has finished loading. Several tests change
 * `answer` between these two, because the drawer loads the request again before it sends an
 * action.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { getCorrection, type AttendanceCorrection } from '@/api/hr/correction'
import * as instanceApi from '@/api/workflow/instance'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import * as taskApi from '@/api/workflow/task'
import { deferred, testRouter } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import InstanceDetailDrawer from './InstanceDetailDrawer.vue'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn(async () => []) }))
vi.mock('@/api/hr/correction')
vi.mock('@/api/workflow/instance')
vi.mock('@/api/workflow/task')

const request = (values: Partial<ApprovalInstanceDetail> = {}): ApprovalInstanceDetail => ({
  id: '7',
  name: '林晓彤的出差申请',
  processKey: 'business_trip',
  processName: '出差申请',
  status: 'RUNNING',
  startUserId: 3,
  startTime: '2026-03-01 09:00:00',
  records: [
    { action: 'START', nodeName: '发起人', userName: '林晓彤', comment: '<img src=x onerror=alert(1)>' },
  ],
  todoTaskId: '41',
  cancelable: true,
  ...values,
})

const answer = vi.mocked(instanceApi.getInstance)
const page = () => document.querySelector('.sub-page')!
/**
 * Ant Design puts a space between the two characters of a short Chinese label, so white space is
 * removed before comparing.
 */
const button = (name: string, within: ParentNode = document) =>
  [...within.querySelectorAll('button')].find((each) => each.textContent!.replace(/\s/g, '') === name)
const dialog = () => document.querySelector<HTMLElement>('.ant-modal')
/**
 * A closed dialog may stay in the document, so visibility is asked for where the DOM can tell;
 * elsewhere its presence has to do.
 */
const isAsking = () => Boolean(dialog()?.checkVisibility?.() ?? dialog())

beforeEach(() => {
  // Clearing forgets the calls but not the answers, which is why the default answer is set again
  // below.
  vi.clearAllMocks()
  document.body.innerHTML = '<div id="subpage-host"></div>'
  answer.mockImplementation(async () => request())
})

async function openView(perms = ['wf:task:todo']) {
  useUserStore().perms = perms
  const view = mount(InstanceDetailDrawer, {
    props: { open: true, instanceId: '7', taskId: '41' },
    global: { plugins: [testRouter()] },
    attachTo: document.body,
  })
  await flushPromises()
  return view
}

async function fillIn(action: string, comment: string) {
  // The footer and the dialog both have a button with this text, so each is looked for in its own
  // part.
  button(action, page())!.click()
  await flushPromises()
  const field = dialog()!.querySelector('textarea')!
  field.value = comment
  // Setting `value` by script tells Vue nothing; its model listens for the `input` event.
  field.dispatchEvent(new Event('input'))
  await flushPromises()
  button(action, dialog()!)!.click()
  await flushPromises()
}

test('shows the request that was opened last, whichever answer comes first', async () => {
  const first = deferred<ApprovalInstanceDetail>()
  // The load for request 7 hangs while request 8 is answered at once, so the older answer arrives
  // last.
  answer.mockReturnValueOnce(first.promise)
  const view = await openView()
  expect(answer).toHaveBeenCalledWith('7', expect.objectContaining({ params: { taskId: '41' } }))
  answer.mockResolvedValueOnce(request({ id: '8', name: '陈悦的用印申请' }))
  await view.setProps({ instanceId: '8' })
  await flushPromises()
  first.resolve(request())
  await flushPromises()
  expect(page().textContent).toContain('陈悦的用印申请')
  expect(page().textContent).not.toContain('林晓彤的出差申请')
})

test('shows what people wrote as text', async () => {
  await openView()
  expect(page().textContent).toContain('<img src=x onerror=alert(1)>')
  expect(page().querySelector('img')).toBeNull()
})

test.each([
  ['an approver who began the request', {}, ['wf:task:todo'], ['撤回', '转交', '拒绝', '同意']],
  ['an approver', { cancelable: false }, ['wf:task:todo'], ['转交', '拒绝', '同意']],
  ['someone without the right to approve', {}, [], ['撤回']],
  ['a reader', { cancelable: false, todoTaskId: null }, ['wf:task:todo'], undefined],
])('%s sees fitting buttons', async (_who, values, perms, names) => {
  answer.mockResolvedValue(request(values))
  await openView(perms)
  const buttons = page().querySelector('footer')?.querySelectorAll('button')
  expect(buttons && [...buttons].map((each) => each.textContent!.replace(/\s/g, ''))).toEqual(names)
})

// Comments are trimmed, and a blank one is sent as `undefined`. Approving and rejecting go by the
// task id 41, withdrawing by the request id 7.
test.each([
  ['同意', '  ', taskApi.approveTask, ['41', undefined]],
  ['拒绝', ' 超出预算 ', taskApi.rejectTask, ['41', '超出预算']],
  ['撤回', '改期', instanceApi.cancelInstance, ['7', '改期']],
])('%s with the comment "%s"', async (action, comment, call, sent) => {
  const view = await openView()
  await fillIn(action, comment)
  expect(call).toHaveBeenCalledExactlyOnceWith(...sent)
  expect(view.emitted('changed')).toHaveLength(1)
  // One load on opening, one before sending to see whether anything has changed, and one after the
  // success.
  expect(answer).toHaveBeenCalledTimes(3)
})

test('refuses a rejection without a reason', async () => {
  await openView()
  await fillIn('拒绝', '   ')
  expect(taskApi.rejectTask).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(dialog()!.textContent).toContain('请填写拒绝理由'))
})

test('a failed action keeps what was typed, unless somebody else was faster', async () => {
  const view = await openView()
  vi.mocked(taskApi.approveTask).mockRejectedValue(new Error('该任务已由方敏处理'))
  await fillIn('同意', '数量无误')
  // The request is still open after the first failure, so the dialog and its text stay for another
  // try.
  expect(isAsking()).toBe(true)
  expect(dialog()!.querySelector('textarea')!.value).toBe('数量无误')
  expect(view.emitted('changed')).toBeUndefined()

  // From here on the request comes back as decided and without a task. The second failure
  // therefore ends the matter: `changed` is emitted and the footer goes.
  answer.mockResolvedValue(request({ status: 'APPROVED', todoTaskId: null, cancelable: false }))
  button('同意', dialog()!)!.click()
  await flushPromises()
  // Its refusal says who was faster.
  expect(taskApi.approveTask).toHaveBeenCalledTimes(2)
  expect(view.emitted('changed')).toHaveLength(1)
  expect(page().querySelector('footer')).toBeNull()
})

test("a colleague's consent doesn't have to be looked at, a changed amount does", async () => {
  const business = [{ field: 'amount', label: '金额', value: 100 }]
  answer.mockResolvedValue(request({ business }))
  await openView()
  const records = [...request().records, { action: 'APPROVE' as const, nodeName: '会签', userName: '方敏' }]
  answer.mockResolvedValue(request({ business: [{ ...business[0]!, value: 900 }], records }))
  // The check before sending finds 900 where 100 was shown, so it holds the approval back and puts
  // the new amount into the dialog. The additional record alone would not have stopped it.
  await fillIn('同意', '')
  expect(taskApi.approveTask).not.toHaveBeenCalled()
  expect(dialog()!.textContent).toContain('900')

  // The records differ once more, but the amount is the 900 that was just shown, so this press
  // sends.
  answer.mockResolvedValue(request({ business: [{ ...business[0]!, value: 900 }] }))
  button('同意', dialog()!)!.click()
  await flushPromises()
  expect(taskApi.approveTask).toHaveBeenCalledOnce()
})

test('trouble with the server is no colleague’s change of what a request is about', async () => {
  const correction = { id: 5, reason: '忘记打卡' } as AttendanceCorrection
  // Each load takes a moment and returns a new object, so equal content has to count as unchanged,
  // not identity.
  vi.mocked(getCorrection).mockImplementation(async () => {
    await flushPromises()
    return { ...correction }
  })
  const down = Object.assign(new Error('down'), { handled: true })
  const business = [{ field: 'correctionId', label: '', value: 5 }]
  answer.mockImplementation(async () => request({ processKey: 'hr_attendance_correction', business }))
  await openView()
  // Approving stays disabled until the correction itself has been loaded.
  await vi.waitFor(() => expect(button('同意', page())!.disabled).toBe(false))
  vi.mocked(taskApi.approveTask).mockImplementationOnce(async () => {
    // Queued only once the approval is under way, so that it meets the reload after the failure
    // and not the check before it.
    answer.mockRejectedValueOnce(down)
    throw down
  })
  await fillIn('同意', '属实')
  await vi.waitFor(() => expect(page().textContent).toContain('加载失败'))
  // The correction is still what the user saw before the failed reload, so this press has to reach
  // the server instead of asking for another look.
  button('同意', dialog()!)!.click()
  await vi.waitFor(() => expect(taskApi.approveTask).toHaveBeenCalledTimes(2))
})
