/*
 * Mounts the colleague link and the chat button inside a clickable row and checks when they appear
 * and what they hand to the chat store. Each test starts signed in as user 1, with chat available
 * and one contact to be found. A click on either control must reach the store as an intent, but
 * never the row around it.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { h, type Component } from 'vue'
import { listChatContacts } from '@/api/system/chat'
import BusinessChatActions from '@/components/chat/BusinessChatActions.vue'
import { testRouter } from '@/composables/testing'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import ColleagueLink from './ColleagueLink.vue'

vi.mock('@/api/system/chat')

const order = { kind: 'salesOrder', record: { id: 42, orderNo: 'SO42' } }
const openRow = vi.fn()

/** Lists open a record when its row is clicked. */
function mountInRow(component: Component, props: object) {
  const row = () => h('div', { onClick: openRow }, h(component, props))
  // Attached to the body because the card is looked up there and not inside the row.
  return mount(row, { attachTo: document.body, global: { plugins: [testRouter()] } })
}

beforeEach(() => {
  openRow.mockReset()
  useUserStore().adoptToken('token')
  useUserStore().$patch({ chatAvailable: true, user: { id: 1 } })
  // The contact has two ids, one in the chat (102) and one in the ERP (2); the link is given the
  // latter.
  vi.mocked(listChatContacts)
    .mockReset()
    .mockResolvedValue([{ userId: 102, erpUserId: 2, name: '安然' }])
})

it('opens a card from which one can write to the colleague about the record', async () => {
  // Only the first request fails; the next one gets the contact from beforeEach.
  vi.mocked(listChatContacts).mockRejectedValueOnce(new Error('down'))
  const row = mountInRow(ColleagueLink, { ...order, userId: 2, name: 'an' })
  await row.get('button[aria-label="查看同事 an"]').trigger('click')
  await flushPromises()
  const body = new DOMWrapper(document.body)
  expect(body.text()).toContain('通讯录暂时无法加载')
  // While the error shows, the card's button loads the contacts again. After that, the same
  // selector finds the one that starts the chat.
  await body.get('.colleague-card button').trigger('click')
  await flushPromises()
  // The name from the contacts replaces the one passed in.
  expect(row.text()).toBe('安然')
  await body.get('.colleague-card button').trigger('click')
  expect(useBusinessChatStore().intent).toMatchObject({ personId: '2', context: { key: 'salesOrder:42' } })
  expect(openRow).not.toHaveBeenCalled()
})

// The first case passes the id as text although the store holds a number, so both must count as
// the same person.
it.each([
  ['for oneself', { userId: '1' }, true],
  ['without a person', {}, true],
  ['without chat', { userId: 2 }, false],
])('is plain text %s', (_when, props, chatAvailable) => {
  useUserStore().chatAvailable = chatAvailable
  const row = mountInRow(ColleagueLink, { ...props, name: '周岚' })
  expect([row.text(), row.find('button').exists()]).toEqual(['周岚', false])
})

it('is offered for a saved record while there is chat', async () => {
  const row = mountInRow(BusinessChatActions, { ...order, title: '订单' })
  await row.get('button').trigger('click')
  expect(useBusinessChatStore().intent).toMatchObject({
    personId: null,
    context: { title: '订单', id: '42' },
  })
  expect(openRow).not.toHaveBeenCalled()
  expect(mountInRow(BusinessChatActions, { kind: 'salesOrder', record: {} }).find('button').exists()).toBe(
    false,
  )
  // Switched off after mounting, so the button has to react to the store.
  useUserStore().chatAvailable = false
  await flushPromises()
  expect(row.find('button').exists()).toBe(false)
})
