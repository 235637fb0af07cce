/*
 * Checks in two drawers that nothing is decided or sent which the user has not seen. The approval
 * tests let the request change, fail to load in part or give way to another one before the
 * confirmation takes effect, and expect no call of `approveTask`. The start tests type into a form
 * and watch `startInstance`. Both rely on `press`, which clicks a button by its text inside a
 * selector and lets the pending promises settle.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { getCorrection } from '@/api/hr/correction'
import * as instanceApi from '@/api/workflow/instance'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import * as taskApi from '@/api/workflow/task'
import { deferred, testRouter } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import StartDrawer from '@/views/workflow/start/StartDrawer.vue'
import InstanceDetailDrawer from './InstanceDetailDrawer.vue'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn(async () => []) }))
vi.mock('@/api/workflow/instance')
vi.mock('@/api/workflow/task')
vi.mock('@/api/hr/correction')

const amount = (value: number) => [{ field: 'amount', label: '金额', type: 'NUMBER' as const, value }]
const request = (values: Partial<ApprovalInstanceDetail> = {}): ApprovalInstanceDetail => ({
  id: '7',
  name: '项目立项',
  processKey: 'pm_project',
  processName: '立项',
  status: 'RUNNING',
  startUserId: 3,
  startTime: '2026-03-01 09:00:00',
  records: [],
  todoTaskId: '41',
  business: amount(100),
  ...values,
})
const press = async (name: string, within: string) => {
  const buttons = [...document.querySelectorAll<HTMLElement>(`${within} button`)]
  // Throws if there is no such button, so a press on something that isn't shown can't go
  // unnoticed.
  buttons.find((each) => each.textContent!.replace(/\s/g, '') === name)!.click()
  await flushPromises()
}

beforeEach(() => {
  // A reset also drops the answers set by earlier tests, so each test has to say what the API
  // returns.
  vi.resetAllMocks()
  localStorage.clear()
  document.body.innerHTML = '<div id="subpage-host"></div>'
  useUserStore().user = { id: 3, username: 'sales' }
  useUserStore().perms = ['wf:task:todo']
})

async function approve(meanwhile?: ApprovalInstanceDetail) {
  mount(InstanceDetailDrawer, {
    props: { open: true, instanceId: '7', taskId: '41' },
    global: { plugins: [testRouter()] },
    attachTo: document.body,
  })
  await flushPromises()
  // Replaces the answer after the request has been shown, so that the load before the approval is
  // the first to see it.
  if (meanwhile) vi.mocked(instanceApi.getInstance).mockResolvedValue(meanwhile)
  // The first press opens the dialog and the second confirms in it.
  await press('同意', '.sub-page')
  await press('同意', '.ant-modal')
}

test('what has changed is seen before it is approved', async () => {
  vi.mocked(instanceApi.getInstance).mockResolvedValue(request())
  // The user has seen 100, and the check before sending finds 9500.
  await approve(request({ business: amount(9500) }))
  expect(taskApi.approveTask).not.toHaveBeenCalled()
})

test('a press never decides about the request that is opened next', async () => {
  vi.mocked(instanceApi.getInstance).mockImplementation(async (id) =>
    request({ id: String(id), todoTaskId: `task ${id}` }),
  )
  const view = mount(InstanceDetailDrawer, {
    props: { open: true, instanceId: 'A' },
    global: { plugins: [testRouter()] },
    attachTo: document.body,
  })
  await flushPromises()
  await press('同意', '.sub-page')
  const slow = deferred<ApprovalInstanceDetail>()
  // Only the check for A hangs. The load for B falls back to the implementation above and is
  // answered at once.
  vi.mocked(instanceApi.getInstance).mockReturnValueOnce(slow.promise)
  await press('同意', '.ant-modal')
  await view.setProps({ instanceId: 'B' })
  await flushPromises()
  // B has its own dialog open when the answer for A arrives with another amount. That answer must
  // neither send an approval nor mark a change in this dialog.
  await press('同意', '.sub-page')
  slow.resolve(request({ id: 'A', todoTaskId: 'task A', business: amount(9500) }))
  await flushPromises()
  expect(taskApi.approveTask).not.toHaveBeenCalled()
  expect(document.querySelector('.ant-modal .changed')).toBeNull()
})

test('a correction that could not be loaded is not approved', async () => {
  vi.mocked(getCorrection).mockRejectedValue(new Error('away'))
  const business = [{ field: 'correctionId', label: '', value: 5 }]
  vi.mocked(instanceApi.getInstance).mockResolvedValue(
    request({ processKey: 'hr_attendance_correction', business }),
  )
  // `press` throws when the button or the dialog isn't there, which is as good an outcome here:
  // what counts is that nothing was sent.
  await approve().catch(() => undefined)
  expect(taskApi.approveTask).not.toHaveBeenCalled()
})

const field = (name: string) =>
  ({ field: name, label: '事由', type: 'INPUT', required: false, placeholder: '' }) as const

/**
 * Opens the start form with the single field `reason` and types into it. The element is returned
 * so that a test can look at its surroundings later.
 */
async function fillIn(text: string) {
  vi.mocked(instanceApi.getStartModel).mockResolvedValue({
    modelKey: 'seal',
    name: '用印',
    form: [field('reason')],
  })
  const view = mount(StartDrawer, { global: { plugins: [testRouter()] }, attachTo: document.body })
  await view.vm.start('seal')
  await flushPromises()
  const input = document.querySelector<HTMLInputElement>('.ant-drawer form input')!
  input.value = text
  input.dispatchEvent(new Event('input', { bubbles: true }))
  await flushPromises()
  return input
}

test('a form that was published anew is seen before anything is sent', async () => {
  await fillIn('盖章')
  // The field keeps its label and type, but its key changes from `reason` to `why`.
  vi.mocked(instanceApi.getStartModel).mockResolvedValue({
    modelKey: 'seal',
    name: '用印',
    form: [field('why')],
  })
  // This press finds the new form and shows it instead of sending. The next one sends, with the
  // text typed under `reason` now under `why` and the old key gone.
  await press('提交审批', '.ant-drawer')
  expect(instanceApi.startInstance).not.toHaveBeenCalled()
  await press('提交审批', '.ant-drawer')
  expect(instanceApi.startInstance).toHaveBeenCalledWith({ modelKey: 'seal', formData: { why: '盖章' } })
})

test('the fields rest while the request is sent', async () => {
  // Never settles, which keeps the drawer sending until the test ends.
  vi.mocked(instanceApi.startInstance).mockReturnValue(deferred<never>().promise)
  const input = await fillIn('盖章')
  await press('提交审批', '.ant-drawer')
  // `inert` on an ancestor takes the fields out of reach of pointer and keyboard alike.
  expect(input.closest('[inert]')).not.toBeNull()
})
