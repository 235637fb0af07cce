/*
 * Tests the settings drawer alone and the whole designer, with the API modules mocked and the
 * components attached to the real document. `openBranch` mounts the drawer on a branch with one
 * date condition; `openDesigner` mounts the designer on a model that the mocked API returns. The
 * last two tests play a colleague who stores another design in between, by changing what
 * `getProcessModel` answers before the next save. That save reads the server's design first, so
 * the order of mock changes and clicks decides what gets merged.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { getDictData } from '@/api/system/dict'
import { listIdentityRoles } from '@/api/workflow/identity'
import { getProcessModel, saveProcessDesign, type ProcessModel } from '@/api/workflow/model'
import { deferred } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { message, modal } from '@/ui'
import { copyOf } from '@/utils/sameContent'
import { createDefaultFlow, createFlowNode, insertNodeAfter } from '@/utils/workflow/design'
import ModelDesigner from './ModelDesigner.vue'
import NodeConfigDrawer from './NodeConfigDrawer.vue'

vi.mock('@/api/workflow/model')
vi.mock('@/api/workflow/identity')
vi.mock('@/api/system/dict')

/**
 * Searches the open drawer only, so that a closed one still in the document can't supply a button
 * with the same text.
 */
const drawerButton = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('.ant-drawer-open button')].find(
    (each) => each.textContent!.replace(/\s/g, '') === text,
  )!
/**
 * Setting `value` from a script fires no event; the component hears of the text only through the
 * dispatched `input`.
 */
const type = (box: HTMLInputElement, text: string) => {
  box.focus()
  box.value = text
  box.dispatchEvent(new Event('input', { bubbles: true }))
}

beforeEach(() => {
  document.body.innerHTML = ''
  // The reset also removes mock implementations, so the defaults below have to come after it.
  vi.resetAllMocks()
  // Test DOMs such as jsdom don't implement this method, and a component that calls it would
  // throw.
  Element.prototype.scrollIntoView = () => undefined
  vi.spyOn(useUserStore(), 'hasPerm').mockReturnValue(true)
  vi.mocked(listIdentityRoles).mockResolvedValue([])
  vi.mocked(getDictData).mockResolvedValue([])
})

async function openBranch(value: string) {
  const node = createFlowNode('CONDITION')
  const [branch] = node.branches!
  branch!.conditions = [[{ field: 'day', operator: 'GE', value }]]
  const wrapper = mount(NodeConfigDrawer, {
    props: {
      target: { node, branch },
      fields: [{ field: 'day', label: '日期', type: 'DATE' }],
      roles: [],
      open: true,
    },
    global: { stubs: { UserPicker: true } },
    attachTo: document.body,
  })
  await flushPromises()
  return wrapper
}

it('takes no settings while a date in them is unreadable', async () => {
  const wrapper = await openBranch('2026-01-01')
  const box = document.querySelector<HTMLInputElement>('.ant-drawer .rule .ant-picker input')!
  // There is no month 13, so the text can't be read as a date. Tab and blur then leave the box as
  // a user would before pressing 确定, and nothing may be emitted.
  type(box, '2026-13-45')
  await flushPromises()
  box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
  box.blur()
  await flushPromises()
  drawerButton('确定').click()
  await flushPromises()
  expect(wrapper.emitted('ok')).toBeUndefined()
})

it('asks before Cancel throws the settings away', async () => {
  // Answers each question with Cancel, so the drawer has to stay open.
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
  const wrapper = await openBranch('2026-01-01')
  type(document.querySelector<HTMLInputElement>('.ant-drawer input')!, '大额')
  await flushPromises()
  document.querySelector<HTMLElement>('.ant-drawer-close')?.click()
  await flushPromises()
  drawerButton('取消').click()
  await flushPromises()
  // Both ways out were tried, the close icon and the 取消 button: two questions, and no request to
  // close.
  expect([confirm.mock.calls.length, wrapper.emitted('update:open')]).toEqual([2, undefined])
})

const stored = (values: Partial<ProcessModel> = {}): ProcessModel => {
  const flow = createDefaultFlow()
  // The approver of the default flow has nobody chosen, which validation refuses; INITIATOR needs
  // no ids, so this design can be saved.
  flow.next!.assignee = { type: 'INITIATOR', ids: [], names: [] }
  return {
    id: 7,
    modelKey: 'leave',
    name: '请假',
    sort: 0,
    status: 1,
    designed: true,
    form: [],
    flow,
    ...values,
  }
}

async function openDesigner(model: ProcessModel) {
  vi.mocked(getProcessModel).mockResolvedValue(model)
  // The handler feeds `open` back into the props as `v-model` would. It may name `wrapper` because
  // it runs only after the mount has returned.
  const wrapper = mount(ModelDesigner, {
    props: { open: true, modelId: 7, 'onUpdate:open': (open) => wrapper.setProps({ open }) },
    global: { stubs: { UserPicker: true } },
    attachTo: document.body,
  })
  await flushPromises()
  const press = async (name: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.ant-modal button')]
    buttons
      .find((each) =>
        (each.getAttribute('aria-label') ?? each.textContent!).replace(/\s/g, '').startsWith(name),
      )!
      .click()
    await flushPromises()
  }
  const cards = () =>
    [...document.querySelectorAll('.flow-card .name')].map((each) => each.textContent!.trim())
  return { wrapper, press, cards }
}

it("keeps the settings that are being typed when a colleague's design arrives", async () => {
  const first = stored()
  const { press, cards } = await openDesigner(first)
  // A copy, because inserting the CC node changes the flow in place and would alter the designer's
  // model too.
  const theirs = copyOf(first)
  insertNodeAfter(theirs.flow!, 'CC').assignee = { type: 'INITIATOR', ids: [], names: [] }
  // Holds the server's answer back, so that the drawer can be opened and typed in while the save
  // is still waiting for it.
  const answer = deferred<ProcessModel>()
  vi.mocked(getProcessModel).mockReturnValue(answer.promise)
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  await press('保存')
  await press('审批人')
  await flushPromises()
  type(document.querySelector<HTMLInputElement>('.ant-drawer-open input')!, '总经理')
  // The colleague's design arrives while the new name is typed but not yet confirmed. Replacing
  // the design must neither close the drawer nor cut it off from its node.
  answer.resolve(theirs)
  await flushPromises()
  drawerButton('确定').click()
  await flushPromises()
  expect(cards()).toContain('总经理')
})

it('sees that a colleague has put back what was saved', async () => {
  const approver = (id: number, name: string) => ({ type: 'USER' as const, ids: [id], names: [name] })
  const first = stored()
  first.flow!.next!.assignee = approver(1, '王强')
  // Plays the server's storage. It is copied on the way in and out, so edits in the designer can't
  // reach it.
  let kept = copyOf(first)
  const { press } = await openDesigner(first)
  vi.mocked(getProcessModel).mockImplementation(async () => copyOf(kept))
  vi.mocked(saveProcessDesign).mockImplementation(async (_, { form, flow }) => {
    kept = copyOf({ ...kept, form, flow })
    return undefined as never
  })
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  await press('审批人')
  type(document.querySelector<HTMLInputElement>('.ant-drawer-open input')!, '财务审批')
  drawerButton('确定').click()
  await flushPromises()
  await press('保存')
  expect(kept.flow!.next!.name).toBe('财务审批')
  // A colleague undoes it.
  kept = copyOf(first)
  // The user changes something else.
  await press('新增')
  ;[...document.querySelectorAll<HTMLElement>('.kinds button')]
    .find((b) => b.textContent!.includes('抄送'))!
    .click()
  await flushPromises()
  ;[...document.querySelectorAll<HTMLInputElement>('.ant-drawer-open .ant-radio-input')].at(-1)!.click()
  await flushPromises()
  drawerButton('确定').click()
  await flushPromises()
  await press('保存')
  // The comparison must start from the last save, 财务审批, not from the design first loaded. Against
  // the first one the server would look unchanged, and the user's old name would overwrite the
  // colleague's undo. The one warning announces the colleague's change.
  expect([warning.mock.calls.length, kept.flow!.next!.name]).toEqual([1, first.flow!.next!.name])
})
