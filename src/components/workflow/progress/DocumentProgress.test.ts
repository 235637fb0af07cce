/*
 * Checks how the progress of a business document is shown: a summary with its state and next step,
 * and a dialog with a graph and the approval details. `show` mounts the component and waits for
 * the first answers; later steps change the props and read the text again. Calls of `getInstance`
 * are counted, since the approval is loaded only when the dialog is open or the document was
 * refused. Dialogs are looked up in the whole document because they are rendered outside the
 * mounted element.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { getDictData } from '@/api/system/dict'
import * as instanceApi from '@/api/workflow/instance'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { deferred } from '@/composables/testing'
import DocumentProgress from './DocumentProgress.vue'
import DocumentProgressAction from './DocumentProgressAction.vue'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn() }))
vi.mock('@/api/workflow/instance')

const answer = vi.mocked(instanceApi.getInstance)
const draft = { reqNo: 'PR-0007', status: 'DRAFT' }
/**
 * The `flowInstanceId` ties the record to its approval; the draft above has none.
 */
const submitted = { ...draft, status: 'APPROVING', flowInstanceId: '7' }

const instance = (userName: string, comment?: string): ApprovalInstanceDetail => ({
  id: '7',
  processKey: 'scm_requisition',
  processName: '采购申请审批',
  status: 'RUNNING',
  startUserId: 3,
  startTime: '2026-03-01 09:00:00',
  records: [{ action: 'PENDING', nodeName: '主管审批', userName, comment }],
})

beforeEach(() => {
  vi.clearAllMocks()
  // Views are not unmounted, so the dialogs of earlier tests are thrown out here before they can
  // be found by mistake.
  document.body.innerHTML = ''
  vi.mocked(getDictData).mockResolvedValue([{ value: 'DRAFT', label: '待提交' }])
  answer.mockResolvedValue(instance('方敏'))
})

type Props = InstanceType<typeof DocumentProgress>['$props']

async function show(props: Props) {
  const view = mount(DocumentProgress, { props, attachTo: document.body })
  await flushPromises()
  return view
}

const dialog = () => document.querySelector('.ant-modal')

async function openTab(name: string) {
  const tab = [...document.querySelectorAll<HTMLElement>('[role=tab]')].find(
    (each) => each.textContent === name,
  )
  tab!.click()
  await flushPromises()
}

test('tells the state and what comes next', async () => {
  const view = await show({ kind: 'requisition', record: draft })
  expect(view.text()).toContain('待提交')
  expect(view.text()).toContain('后续环节：提交审批、未启用审批时直接批准。')
  // An empty hint counts as none, so the text that belongs to the status is used.
  await view.setProps({ record: submitted, nextHint: '' })
  expect(view.text()).toContain('等待审批人处理。')
  await view.setProps({ nextHint: '请催办' })
  expect(view.text()).toContain('请催办')
  expect(view.text()).not.toContain('等待审批人处理。')
})

// Without the dictionary the words depend on the kind: `DRAFT` is 草稿 for a purchase contract but
// 已登记 for a trade. A status that isn't known gets a general phrase and no next step.
test.each([
  ['purchaseContract', { status: 'DRAFT' }, '草稿', '后续环节：提交审批。'],
  ['trade', { status: 'DRAFT' }, '已登记', '当前流程已无待办环节。'],
  ['inquiry', { status: 'ODD' }, '状态待确认', '当前流程已无待办环节。'],
] as const)('%s %o is "%s" when its dictionary does not come', async (kind, record, state, next) => {
  vi.mocked(getDictData).mockRejectedValue(new Error('offline'))
  const view = await show({ kind, record })
  expect(view.text()).toContain(state)
  expect(view.text()).toContain(next)
})

test('shows nothing for an unknown kind', async () => {
  // Plain objects inherit a `constructor`, so looking up the kind must not take that for a known
  // one.
  await show({ kind: 'constructor' as 'trade', record: draft, open: true })
  expect(document.body.textContent).toBe('')
})

test('every opening shows the approval as it is now', async () => {
  const view = await show({ kind: 'requisition', record: submitted })
  // While the dialog is closed, a running approval is not asked for.
  expect(answer).not.toHaveBeenCalled()
  await view.setProps({ open: true })
  await flushPromises()
  expect(dialog()!.textContent).toContain('PR-0007')
  expect(dialog()!.textContent).toContain('待处理：方敏')
  expect(answer).toHaveBeenCalledExactlyOnceWith('7', { silent: true })

  await view.setProps({ open: false })
  // The content goes some time after closing. Waiting for that makes sure that the text read below
  // belongs to the second opening.
  await vi.waitFor(() => expect(document.querySelector('.document-graph')).toBeNull())
  answer.mockResolvedValue(instance('陈悦'))
  await view.setProps({ open: true })
  await flushPromises()
  expect(dialog()!.textContent).toContain('待处理：陈悦')
})

// A refusal doesn't always show in the record: the first two are back at `DRAFT` and only the
// settlement says `REJECTED`. A `flowInstanceId` on a draft is the hint to ask the approval for
// the reason.
test.each([
  ['requisition', { ...submitted, status: 'DRAFT' }],
  ['salesOrder', { status: 'DRAFT', flowInstanceId: '7' }],
  ['settlement', { status: 'REJECTED', flowInstanceId: '7' }],
] as const)('a refused %s says why, and only that is asked for', async (kind, record) => {
  const { records, ...refused } = instance('方敏')
  const refusal = { action: 'REJECT', nodeName: '主管审批', userName: '陈悦', comment: '数量不符' } as const
  answer.mockResolvedValue({ ...refused, status: 'REJECTED', records: [...records, refusal] })
  const view = await show({ kind, record })
  expect(view.text()).toContain('数量不符 · 陈悦')
  // Neither a renewed approval nor a missing id may load anything, so the count below stays at the
  // one call made for the refusal.
  await view.setProps({ record: { ...record, status: 'APPROVING' } })
  expect(view.text()).not.toContain('数量不符')
  await view.setProps({ record: { ...record, flowInstanceId: null } })
  expect(answer).toHaveBeenCalledOnce()
})

test('an answer for a record that the user has left is dropped', async () => {
  const first = deferred<ApprovalInstanceDetail>()
  // Only the first call hangs. The one for id 8 gets the default answer with 方敏 at once, and the
  // late 陈悦 must not replace it.
  answer.mockReturnValueOnce(first.promise)
  const view = await show({ kind: 'requisition', record: submitted, open: true })
  await view.setProps({ record: { ...submitted, flowInstanceId: '8' } })
  await flushPromises()
  first.resolve(instance('陈悦'))
  await flushPromises()
  expect(dialog()!.textContent).toContain('待处理：方敏')
})

test('shows what approvers wrote as text', async () => {
  // The empty user name is deliberate too: the details then say that the person wasn't recorded.
  answer.mockResolvedValue(instance('', '<img src=x onerror=alert(1)>'))
  await show({ kind: 'requisition', record: submitted, open: true })
  await openTab('审批明细')
  expect(dialog()!.textContent).toContain('操作人未记录')
  expect(dialog()!.textContent).toContain('<img src=x onerror=alert(1)>')
  expect(dialog()!.querySelector('img')).toBeNull()
})

test('without the approval there is still the graph', async () => {
  answer.mockRejectedValue(new Error('forbidden'))
  await show({ kind: 'requisition', record: submitted, open: true })
  // The current step comes from the record's own status, so it can be marked even though the
  // approval failed to load.
  expect(document.querySelector('[aria-current=step]')!.textContent).toContain('审批中')
  await openTab('审批明细')
  expect(dialog()!.textContent).toContain('暂时无法查看审批明细')
})

test('a row of a list opens the dialog alone', async () => {
  const view = mount(DocumentProgressAction, {
    props: { kind: 'requisition', record: draft },
    attachTo: document.body,
  })
  await view.get('button').trigger('click')
  await flushPromises()
  expect(dialog()!.querySelectorAll('[role=tab]')).toHaveLength(0)
  // Counted in the whole document: the summary stands in the dialog and not a second time in the
  // row.
  expect(document.querySelectorAll('.progress-summary')).toHaveLength(1)
  // The draft has no `flowInstanceId`, so even the open dialog has no approval to ask for.
  expect(answer).not.toHaveBeenCalled()
})
