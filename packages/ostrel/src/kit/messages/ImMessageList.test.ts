/*
 * Drives the mounted message list against a fake client whose store the tests change by hand. The
 * usual course is to alter the store, emit an engine event, flush the promises, and then compare
 * the rows shown or the requests sent. Held answers put events and reads into an awkward order.
 * The groups cover which messages are in the window, what is marked as read, and the actions on
 * messages.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { ImMessage } from '../../engine/recordTypes'
import { forwardContent } from './forwardContent'
import ImMessageList from './ImMessageList.vue'
import { chatWith, fakeClient, ME, message, messages } from './testing'

const HERE = { conversationId: 'si_1_2' }

async function openList(stored: ImMessage[], props = {}, fake = fakeClient(stored)) {
  const list = mount(ImMessageList, {
    props: { client: fake.client, ...HERE, conversation: chatWith('2'), ...props },
    attachTo: document.body,
  })
  await flushPromises()
  return {
    ...fake,
    list,
    shown: () => list.findAll('.osl-virtual-row').map((row) => row.attributes('data-row-id')),
    async press(text: string) {
      await list
        .findAll('button')
        .findLast((button) => button.text().endsWith(text))!
        .trigger('click')
      await flushPromises()
    },
    async arrive(...arrivals: ImMessage[]) {
      // Each message is stored before its event goes out, and the list settles before the next
      // one, so that several arrivals are several separate events.
      for (const arrival of arrivals) {
        stored.push(arrival)
        fake.emit('messageChanged', arrival)
        await flushPromises()
      }
    },
  }
}

const ids = (first: number, last: number) => messages(first, last).map(({ clientMsgId }) => clientMsgId)

// Vitest runs a function returned from beforeEach as a clean-up, and a spy is a function, hence
// the void.
beforeEach(() => void vi.spyOn(document, 'hasFocus').mockReturnValue(true))

describe('the window of messages', () => {
  it('takes in all that a synchronisation stores, also during a read, and pages on without a gap', async () => {
    const { stored, emit, hold, shown, press } = await openList(messages(1, 100))
    expect(shown()).toEqual(ids(51, 100))

    // The second batch is stored and announced while the first read is still held. After the
    // release both batches must be in the window, so that it ends at 220 and not at 160.
    const release = hold('messages.cachedPage')
    stored.push(...messages(101, 160))
    emit('messagesChanged', HERE)
    await flushPromises()
    stored.push(...messages(161, 220))
    emit('messagesChanged', HERE)
    release()
    await flushPromises()
    expect(shown()).toEqual(ids(51, 220))

    // The earlier page brings 21 to 50, which must join 51 directly.
    await press('加载更早消息')
    expect(shown()).toEqual(ids(21, 220))
  })

  it('keeps out stored and changed messages that lie beyond a hole', async () => {
    // Messages 21 to 70 are not in the store. The window ends at that hole, and a change to
    // message 5, on its far side, must not bring that message in.
    const { emit, shown } = await openList([...messages(1, 20), ...messages(71, 100)])
    emit('messageChanged', message(5, { sdkStatus: 'read' }))
    await flushPromises()
    expect(shown()).toEqual(ids(71, 100))
  })

  it('shows a revoke that happened during sleep, and never a deleted message again', async () => {
    const { stored, emit, arrive, list, shown } = await openList(messages(1, 2))
    await arrive(message(3))
    emit('messagesDeleted', { ...HERE, clientMessageIds: ['m1'] })
    // Message 3 is revoked without an event of its own, so only the general read can find it.
    // Message 1 is still in the store, yet the same read must not bring it back after
    // messagesDeleted.
    stored[2] = message(3, { sdkStatus: 'revoked' })
    emit('messagesChanged', HERE)
    await flushPromises()
    expect(shown()).toEqual(['m2', 'm3'])
    expect(list.text()).not.toContain('第3条')
  })

  it('drops a page that comes after the user has gone to another conversation', async () => {
    const fake = fakeClient([message(1), message(7, { conversationId: 'si_1_3' })])
    // The first load is held across the change of conversation, so its answer, with message 1,
    // comes when it no longer belongs to what is shown.
    const release = fake.hold('messages.load')
    const { list, shown } = await openList(fake.stored, {}, fake)
    await list.setProps({ conversationId: 'si_1_3', conversation: chatWith('3') })
    release()
    await flushPromises()
    expect(shown()).toEqual(['m7'])
  })

  it('leaves the user where they read when the first page comes late', async () => {
    // Sizes are faked as a view of 500 pixels on 5000 of content, so that scrolling to 1000 below
    // is neither the top nor the bottom.
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500)
    vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(300)
    vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(5000)
    vi.stubGlobal(
      'ResizeObserver',
      class {
        /**
         * The callback itself becomes the observe method, so observing an element runs it at once,
         * as if a size had just been measured.
         */
        constructor(readonly observe: () => void) {}
        unobserve() {}
        disconnect() {}
      },
    )
    const fake = fakeClient(messages(1, 100))
    const load = fake.answers['messages.load']!
    let answer = () => {}
    // The real answer is worked out only when the test calls answer(), by which time messages 101
    // to 140 have been stored.
    fake.answers['messages.load'] = (args) => new Promise((resolve) => (answer = () => resolve(load(args))))
    const { list, shown, emit, stored } = await openList(fake.stored, {}, fake)
    emit('messagesChanged', HERE)
    await flushPromises()
    expect(shown()).toEqual(ids(51, 100))

    list.get('.osl-message-list').element.scrollTop = 1000
    await list.get('.osl-message-list').trigger('scroll')
    stored.push(...messages(101, 140))
    answer()
    await flushPromises()
    // The newest fifty alone would be 91 to 140. Starting at 51 shows that the rows the user was
    // reading are still there.
    expect(shown()).toEqual(ids(51, 140))
    vi.unstubAllGlobals()
  })

  it('opens at a search hit, counts what arrives meanwhile, and returns when the user writes', async () => {
    const focusMessage = { clientMsgId: 'm30', seq: '30' }
    const conversation = chatWith('2', { maxSeq: '100' })
    const { list, sent, shown, arrive } = await openList(messages(1, 100), { focusMessage, conversation })
    await arrive(message(101))
    // The window lies around the hit, from 10 to 50; message 101 only raises the counter.
    expect(shown()).toEqual(ids(10, 50))
    expect(list.get('.is-search-hit').text()).toContain('第30条')
    expect(list.get('.osl-new-messages').text()).toBe('1 条新消息')
    // The latest page was neither loaded nor marked as read, because the user has not seen it.
    expect([...sent('messages.load'), ...sent('conversations.markRead')]).toEqual([])

    // The user's own message, still without a sequence, ends the search view and brings the latest
    // messages back.
    await arrive(message(102, { senderId: ME, seq: null, sdkStatus: 'sending' }))
    expect(shown()).toContain('m101')
    expect(list.find('.osl-search-context').exists()).toBe(false)
  })
})

describe('reading', () => {
  it('counts a search hit among the latest messages as read, and goes on as usual', async () => {
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500)
    // Message 90 is close enough to the end at 100 that the window reaches it, so there is no
    // search context to leave and arrivals count as read.
    const focusMessage = { clientMsgId: 'm90', seq: '90' }
    const conversation = chatWith('2', { maxSeq: '100', minSeq: '0' })
    const { list, sent, shown, arrive, press } = await openList(messages(1, 100), {
      focusMessage,
      conversation,
    })
    expect(list.get('.is-search-hit').text()).toContain('第90条')
    expect(list.find('.osl-search-context').exists()).toBe(false)
    await arrive(message(101))
    expect(sent('conversations.markRead').at(-1)).toMatchObject({ readSequence: '101' })
    await press('加载更早消息')
    // The first id is taken from the list itself: what counts is that the rows run up to 101
    // without a gap, wherever the earlier page begins.
    expect(shown()).toEqual(ids(Number(shown()[0]!.slice(1)), 101))
  })

  it('marks nothing while the list is hidden, and a burst with one more request', async () => {
    const { list, arrive, sent, hold } = await openList(messages(1, 3))
    const marked = () => sent('conversations.markRead').map((args) => args?.readSequence)
    await list.setProps({ active: false })
    await arrive(message(4), message(5, { senderId: ME }))
    // Two messages arrived, but the user's own is not counted as new.
    expect(list.get('.osl-new-messages').text()).toBe('1 条新消息')
    expect(marked()).toEqual(['3'])
    expect(sent('setActiveConversation')).toEqual([HERE, {}])

    // The request for 5 is held while 6, 7 and 8 arrive. Once it is answered, a single request for
    // 8 covers them all.
    const release = hold('conversations.markRead')
    await list.setProps({ active: true })
    await flushPromises()
    await arrive(...messages(6, 8))
    release()
    await flushPromises()
    expect(marked()).toEqual(['3', '5', '8'])
  })
})

describe('actions', () => {
  // The limit is 120 seconds and holds for one's own messages only. One second on either side
  // leaves room for the time the test itself takes.
  it.each([
    [ME, 119_000, true],
    [ME, 121_000, false],
    ['2', 1000, false],
  ])('offers to revoke a message of %s sent %i ms ago: %s', async (senderId, age, isOffered) => {
    const { list } = await openList([message(1, { senderId, sendTime: String(Date.now() - age) })])
    await list.get('.osl-bubble').trigger('contextmenu')
    expect(list.get('.osl-menu').text().includes('撤回')).toBe(isOffered)
  })

  it('forwards in the order of the window, and keeps selected what did not go', async () => {
    const { list, answers, press, sent } = await openList(messages(1, 3))
    answers['conversations.list'] = () => [chatWith('3')]
    // Only the second send is rejected; for the others the comparison gives false, which passes as
    // an answer.
    answers.sendMessage = () => sent('sendMessage').length === 2 && Promise.reject(new Error('网络不通'))
    await list.get('[data-row-id=m3] summary').trigger('click')
    await press('多选')
    // Selected as 3, 2, 1, so that sending in the order of selection would show.
    for (const id of ['m2', 'm1']) await list.get(`[data-row-id=${id}] .osl-bubble`).trigger('click')
    for (const button of ['逐条转发', '同事3', '确定']) await press(button)
    // Message 1 went, 2 failed and 3 was not tried, so two stay selected. The second round sends 2
    // and 3, which makes 1, 2, 2, 3 in all.
    expect(list.get('.osl-batch').text()).toContain('已选择 2 条消息')
    expect(document.querySelector('.osl-action-toast')?.textContent).toBe(
      '部分消息未转发，已保留未完成项。网络不通',
    )

    for (const button of ['同事3', '确定']) await press(button)
    expect(sent('sendMessage').map((args) => args?.message)).toMatchObject(
      [1, 2, 2, 3].map((seq) => ({
        conversationId: 'si_1_3',
        receiverId: '3',
        content: message(seq).content,
      })),
    )
    expect(list.find('.osl-batch').exists()).toBe(false)
  })

  it('lets go of what the other side has taken back', async () => {
    const record = message(3, { contentType: 'forward', content: '{"messages":[{"content":"旧账"}]}' })
    const { list, stored, emit, press } = await openList([...messages(1, 2), record])
    const synchronise = async () => {
      emit('messagesChanged', HERE)
      await flushPromises()
    }
    await list.get('.osl-forward-card').trigger('click')
    // A synchronisation that changes nothing must leave the opened record open; only the revoke
    // after it closes the detail.
    await synchronise()
    expect(list.find('.osl-forward-detail').exists()).toBe(true)
    stored[2] = { ...record, sdkStatus: 'revoked' }
    await synchronise()
    expect(list.find('.osl-forward-detail').exists()).toBe(false)

    await list.get('[data-row-id=m1] summary').trigger('click')
    await press('多选')
    await list.get('[data-row-id=m2] .osl-bubble').trigger('click')
    // Message 1 vanishes from the store while it is selected, so the selection falls from two to
    // one.
    stored.splice(0, 1)
    await synchronise()
    expect(list.get('.osl-batch').text()).toContain('已选择 1 条消息')
  })

  it('forwards long ids exactly, and a call as text', () => {
    // This id is larger than a JavaScript number can hold exactly; plain JSON parsing would change
    // its last digits.
    const picture = message(1, { contentType: 'img', content: '{"ossId":1934567890123456789}' })
    expect(forwardContent(picture).content).toContain('"ossId":1934567890123456789,')
    expect(forwardContent(message(2, { contentType: 'call', content: '{"mode":2}' })).content).toBe(
      '{"text":"[视频通话]"}',
    )
  })

  it('neither calls anybody by a forwarded message nor sends it in its author’s name', () => {
    const ex = '{"mentions":["-1"],"senderId":"2","senderName":"李","link":1934567890123456789}'
    expect(forwardContent(message(1, { ex })).ex).toBe('{"link":1934567890123456789}')
  })
})
