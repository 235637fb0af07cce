/*
 * Tests the model designer from loading a process model to saving, publishing and leaving it. The
 * flow editor is a stub, so the tests change the flow through the object the designer passes to it
 * and then press the real buttons. API calls are mocked: what the designer loads comes from
 * getProcessModel, and what it would store is read from the arguments of saveProcessDesign.
 * Confirmations are answered by a mock at once, with cancel or OK.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import {
  deployProcessModel,
  getProcessModel,
  saveProcessDesign,
  type ProcessModel,
} from '@/api/workflow/model'
import { deferred } from '@/composables/testing'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { message, modal } from '@/ui'
import { copyOf } from '@/utils/sameContent'
import { noteShown } from '@/utils/stored'
import { createDefaultFlow, insertNodeAfter, type FlowNode } from '@/utils/workflow/design'
import ModelDesigner from './ModelDesigner.vue'

vi.mock('@/api/workflow/model')

/**
 * The initiator as assignee needs no members, so this flow passes the check before saving.
 */
const soundFlow = () => {
  const flow = createDefaultFlow()
  flow.next!.assignee = { type: 'INITIATOR', ids: [], names: [] }
  return flow
}

const stored = (values: Partial<ProcessModel> = {}): ProcessModel => ({
  id: 7,
  modelKey: 'leave',
  name: '请假',
  sort: 0,
  status: 1,
  designed: true,
  form: [{ field: 'days', label: '天数', type: 'NUMBER', required: true, placeholder: '' }],
  flow: soundFlow(),
  ...values,
})

// The reset also removes return values set by an earlier test, so the defaults have to be set
// after it.
beforeEach(() => {
  vi.resetAllMocks()
  vi.spyOn(useUserStore(), 'hasPerm').mockReturnValue(true)
  vi.mocked(getProcessModel).mockResolvedValue(stored())
  vi.mocked(deployProcessModel).mockResolvedValue(4)
})

async function open() {
  const FlowEditor = { name: 'FlowEditor', props: ['modelValue', 'fields'], template: '<i />' }
  // Feeds the close request back into the prop, as a parent with v-model would; the tests on
  // leaving read it there.
  const wrapper = mount(ModelDesigner, {
    props: { open: true, modelId: 7, 'onUpdate:open': (open) => wrapper.setProps({ open }) },
    global: { stubs: { FlowEditor } },
    attachTo: document.body,
  })
  await flushPromises()
  const press = async (name: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.ant-modal button')]
    buttons
      .find((each) => (each.getAttribute('aria-label') ?? each.textContent!).replace(/\s/g, '') === name)!
      .click()
    await flushPromises()
  }
  return {
    wrapper,
    press,
    // Read anew on each call, as the designer may pass another object later.
    flow: () => wrapper.findComponent(FlowEditor).props('modelValue') as FlowNode,
    text: () => document.querySelector('.ant-modal')!.textContent!,
  }
}

describe('saving', () => {
  it('stores and publishes a sound design', async () => {
    const { wrapper, press, flow, text } = await open()
    flow().name = '员工'
    await press('保存并发布')
    const [id, design] = vi.mocked(saveProcessDesign).mock.calls[0]!
    // The stored number field has no options, and saving must not add an empty list.
    expect([id, design.flow.name, design.form[0]]).toEqual([
      7,
      '员工',
      expect.not.objectContaining({ options: [] }),
    ])
    expect(deployProcessModel).toHaveBeenCalledWith(7)
    expect(wrapper.emitted('saved')).toHaveLength(1)
    expect(text()).toContain('已发布 v4')
    expect(text()).not.toContain('有未保存的修改')
  })

  // The colleague's step is inserted right after the start, while the local change renames the
  // approver behind it. The first attempt finds the newer design, warns and sends nothing. The
  // second sends both changes: start, copy step, then 主管.
  it('keeps a step that a colleague has put in meanwhile, once it was seen', async () => {
    const warning = vi.spyOn(message, 'warning')
    const first = stored()
    vi.mocked(getProcessModel).mockResolvedValue(first)
    const { press, flow, text } = await open()
    flow().next!.name = '主管'
    const theirs = copyOf(first)
    const copyTo = insertNodeAfter(theirs.flow!, 'CC')
    copyTo.assignee = { type: 'INITIATOR', ids: [], names: [] }
    // From here on the server returns the colleague's design, which the designer meets when it
    // saves.
    vi.mocked(getProcessModel).mockResolvedValue(theirs)
    await press('保存并发布')
    expect(saveProcessDesign).not.toHaveBeenCalled()
    expect(warning.mock.lastCall![0]).toMatchObject({ content: expect.stringMatching(/^流程设计 刚刚被/) })
    expect(text()).toContain('有未保存的修改')

    await press('保存')
    const { flow: sent } = vi.mocked(saveProcessDesign).mock.lastCall![1]
    expect([sent.next, sent.next!.next]).toMatchObject([{ id: copyTo.id }, { name: '主管', next: null }])
  })

  it('sends nothing while the design is at fault, and says why', async () => {
    const { press, flow, text } = await open()
    // The type USER with an empty list of ids is the fault: nobody is chosen.
    flow().next!.assignee!.type = 'USER'
    await press('保存并发布')
    expect(text()).toContain('流程：「审批人」未选择成员')
    expect(saveProcessDesign).not.toHaveBeenCalled()
    expect(deployProcessModel).not.toHaveBeenCalled()
  })

  // The save is held open while the name changes again. It stored 员工, so 全体员工 has to count as
  // unsaved when it ends.
  it('keeps in mind what was changed while it ran', async () => {
    const { promise, resolve } = deferred<void>()
    vi.mocked(saveProcessDesign).mockReturnValue(promise)
    const { press, flow, text } = await open()
    flow().name = '员工'
    await press('保存')
    flow().name = '全体员工'
    resolve()
    await flushPromises()
    expect(text()).toContain('有未保存的修改')
  })

  it('asks before the first version of a built-in process, which cannot be withdrawn', async () => {
    const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
    vi.mocked(getProcessModel).mockResolvedValue(stored({ builtIn: true }))
    const { press } = await open()
    await press('保存并发布')
    expect(saveProcessDesign).not.toHaveBeenCalled()
    confirm.mockImplementation((settings) => settings.onOk?.())
    await press('保存并发布')
    await press('保存并发布')
    // Of three attempts the first is cancelled, the second confirmed, and the third no longer
    // asks, as a version exists by then. That makes two questions and two publications.
    expect([vi.mocked(deployProcessModel).mock.calls.length, confirm.mock.calls.length]).toEqual([2, 2])
  })

  it('counts as saved when only the publication failed', async () => {
    const list = { renew: vi.fn(async () => true) }
    // noteShown returns a function that runs when the test ends, so the list does not stay
    // registered for later tests.
    onTestFinished(noteShown(list))
    vi.mocked(deployProcessModel).mockRejectedValue(new Error('refused'))
    const { wrapper, press, flow, text } = await open()
    // Catches the refused publication if it reaches Vue, so that it does not fail the test. The
    // app exists only once mounted, hence the place after open().
    wrapper.vm.$.appContext.config.errorHandler = () => undefined
    flow().name = '员工'
    await press('保存并发布')
    expect(wrapper.emitted('saved')).toBeUndefined()
    expect(text()).not.toContain('有未保存的修改')
    expect(text()).toContain('未发布')
    // The list is renewed although no saved event was emitted, since the design itself was stored.
    expect(list.renew).toHaveBeenCalledOnce()
  })
})

describe('leaving', () => {
  it('asks when there are changes, also when the whole page goes', async () => {
    const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
    const { wrapper, press, flow } = await open()
    flow().name = '员工'
    await press('返回')
    expect(await canLeaveAllForms()).toBe(false)
    // One question came from the back button and one from leaving the page; both were cancelled,
    // so the designer stays open.
    expect(confirm).toHaveBeenCalledTimes(2)
    expect(wrapper.props('open')).toBe(true)

    confirm.mockImplementation((settings) => settings.onOk?.())
    await press('返回')
    expect(wrapper.props('open')).toBe(false)
    expect(await canLeaveAllForms()).toBe(true)
    // Only the back button added a question. Once closed, the designer no longer holds up the
    // page.
    expect(confirm).toHaveBeenCalledTimes(3)
  })

  it('asks nothing after a design that can only be read in part was looked at', async () => {
    const confirm = vi.spyOn(modal, 'confirm')
    // Neither value has the expected shape. What the designer shows in their place must not count
    // as a change, or leaving would ask.
    vi.mocked(getProcessModel).mockResolvedValue(stored({ form: 'x' as never, flow: [1] as never }))
    const { wrapper, press, text } = await open()
    expect(text()).toContain('以下内容无法识别：表单、整个流程。')
    await press('返回')
    expect(wrapper.props('open')).toBe(false)
    expect(confirm).not.toHaveBeenCalled()
    expect(saveProcessDesign).not.toHaveBeenCalled()
  })
})

it('offers the values of the business document to the conditions', async () => {
  const variable = { field: 'kind', label: '类别', type: 'SELECT', options: ['甲'] } as const
  // The variable is constant and its options are readonly, so they are copied into a new array to
  // fit the model's type.
  vi.mocked(getProcessModel).mockResolvedValue(
    stored({ business: { name: '报销单', variables: [{ ...variable, options: [...variable.options] }] } }),
  )
  const { wrapper } = await open()
  // Business values follow the form's own fields, and their label is marked （业务） to tell them
  // apart.
  expect(wrapper.findComponent({ name: 'FlowEditor' }).props('fields')).toEqual([
    expect.objectContaining({ field: 'days' }),
    { field: 'kind', label: '类别（业务）', type: 'SELECT', options: ['甲'] },
  ])
})
