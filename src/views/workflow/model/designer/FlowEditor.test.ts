/*
 * Drives the flow editor through its buttons and checks the flow object handed to it. The editor
 * changes that object in place, so the tests keep a reactive reference and read the result from
 * it. Settings open in a drawer, which is looked up in the document and not in the wrapper.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { listIdentityRoles } from '@/api/workflow/identity'
import { createDefaultFlow, insertNodeAfter, type FlowNode } from '@/utils/workflow/design'
import FlowEditor from './FlowEditor.vue'

vi.mock('@/api/workflow/identity')

beforeEach(() => {
  vi.mocked(listIdentityRoles).mockResolvedValue([])
  // Scrolling has no part in these tests, and the DOM of a test environment may lack this method.
  Element.prototype.scrollIntoView = () => undefined
})

function show(flow: FlowNode) {
  const wrapper = mount(FlowEditor, {
    props: { modelValue: flow },
    global: { stubs: { UserPicker: true } },
    attachTo: document.body,
  })
  // Takes the first button whose label or text starts with the name, so the order in the page
  // decides between several matches.
  const button = (name: string) =>
    wrapper.findAll('button').find((each) => (each.attributes('aria-label') ?? each.text()).startsWith(name))!
  const cards = () => wrapper.findAll('.flow-card .name').map((name) => name.text())
  return { cards, click: (name: string) => button(name).trigger('click') }
}

const drawer = () => document.querySelector<HTMLElement>('.ant-drawer-open')
/**
 * Blanks are removed first, since Ant Design puts one between the two characters of a short
 * Chinese button text.
 */
const drawerButton = (text: string) =>
  [...drawer()!.querySelectorAll('button')].find((each) => each.textContent!.replace(/\s/g, '') === text)!

it('opens the settings of a new approver, and writes them back without touching what follows', async () => {
  const flow = reactive(createDefaultFlow())
  // Read through the reactive flow, so that the identity check at the end compares the same proxy.
  const follower = flow.next
  const { click } = show(flow)

  await click('新增')
  await click('审批人')
  await flushPromises()
  const name = drawer()!.querySelector('input')!
  name.value = ' 总经理 '
  name.dispatchEvent(new Event('input'))
  drawerButton('确定').click()
  await flushPromises()

  expect(flow.next).toMatchObject({ type: 'APPROVER', name: '总经理' })
  expect(flow.next!.next).toBe(follower)
})

// Both approvers have the id 'a'. Looking the node up by id would rename the first one, 经理,
// instead of the opened 财务.
it('changes the card that was opened, also where another has its id', async () => {
  const flow = reactive(createDefaultFlow())
  const second = insertNodeAfter(flow.next!, 'APPROVER')
  const assignee = { type: 'INITIATOR', ids: [], names: [] }
  Object.assign(flow.next!, { id: 'a', name: '经理', assignee })
  Object.assign(second, { id: 'a', name: '财务', assignee })
  const { click } = show(flow)

  await click('财务')
  await flushPromises()
  const name = drawer()!.querySelector('input')!
  name.value = '总经理'
  name.dispatchEvent(new Event('input'))
  drawerButton('确定').click()
  await flushPromises()
  expect([flow.next!.name, flow.next!.next!.name]).toEqual(['经理', '总经理'])
})

it('inserts branches without a question and leaves the drawer closed', async () => {
  const flow = reactive(createDefaultFlow())
  const { click, cards } = show(flow)

  await click('新增')
  await click('条件分支')
  await click('添加条件')

  // Both numbered conditions stand before the fallback branch, and the approver that followed the
  // start now comes after the branches.
  expect(cards()).toEqual(['发起人', '条件1', '条件2', '其他情况', '审批人'])
  expect(drawer()).toBeNull()
})
