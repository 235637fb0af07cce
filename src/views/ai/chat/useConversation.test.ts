import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { createAiConversation, listAiConversationMessages, type AiChatMessage } from '@/api/ai/chat'
import { sendAiMessage } from '@/api/aiStream'
import { foldChatHistory } from './turns'
import { useConversation } from './useConversation'

vi.mock('@/api/ai/chat')
vi.mock('@/api/aiStream')

/**
 * The effect scope gives useConversation something to bind its disposal to. The reset drops calls
 * recorded by earlier tests, without which the test that expects no calls would fail.
 */
function start(answering: typeof sendAiMessage) {
  vi.mocked(createAiConversation).mockResolvedValue({ id: 7, updateTime: '' })
  vi.mocked(sendAiMessage).mockReset().mockImplementation(answering)
  const chat = effectScope().run(() => useConversation(() => {}))!
  chat.composer.value = '库存？'
  return chat
}

it.each([
  ['', '库存？'],
  ['别的问题', '别的问题'],
])('gives a refused question back, unless %j has been typed since', async (typed, kept) => {
  const chat = start(async () => {
    // The question has left the composer by the time it is sent, so this plays what the user typed
    // while waiting.
    chat.composer.value = typed
    throw Object.assign(new Error('refused'), { handled: true })
  })
  await chat.sendQuestion(chat.composer.value)
  expect([chat.turns.value, chat.composer.value]).toEqual([[], kept])
})

it.each([
  ['breaks', () => Promise.reject(new TypeError('network'))],
  ['ends without its last event', () => Promise.resolve()],
])('marks an answer whose stream %s as incomplete', async (_name, end) => {
  // Neither ending is preceded by done or error, so the partial text must stay, with an error
  // beside it and no step left running.
  const chat = start((_id, _text, { onEvent }) => {
    onEvent('status', { tool: 'stock' })
    onEvent('delta', { text: '一半' })
    return end()
  })
  await chat.sendQuestion(chat.composer.value)
  expect(chat.turns.value[1]).toMatchObject({
    content: '一半',
    error: expect.stringContaining('不完整'),
    steps: [{ running: false }],
  })
})

it('leaves a conversation that is deleted while it answers', async () => {
  // This promise settles on abort alone, so awaiting the send would hang if forget didn't abort
  // it.
  const chat = start(
    (_id, _text, _handlers, signal) => new Promise((end) => signal.addEventListener('abort', () => end())),
  )
  const sent = chat.sendQuestion('x')
  // Lets the new conversation get its id 7 first; forget ignores an id that isn't the current one.
  await flushPromises()
  chat.forget(7)
  await sent
  expect([chat.currentId.value, chat.turns.value, chat.sending.value]).toEqual([undefined, [], false])
})

it('takes no question that a late history would replace', async () => {
  const chat = start(async () => {})
  // A history that never arrives keeps the conversation unready, so the question must stay in the
  // composer.
  vi.mocked(listAiConversationMessages).mockReturnValue(new Promise(() => {}))
  chat.open(3)
  await chat.sendQuestion(chat.composer.value)
  expect([vi.mocked(sendAiMessage).mock.calls, chat.composer.value]).toEqual([[], '库存？'])
})

it('folds all between two questions into one turn', () => {
  // The turn's tokens are 9, neither the 5 of the message that called the tool nor the sum of 14.
  const messages: AiChatMessage[] = [
    { id: 1, role: 'USER', content: 'Q' },
    { id: 2, role: 'ASSISTANT', content: 'A', hasToolCalls: true, tokens: 5 },
    { id: 3, role: 'TOOL', content: '{}', toolName: 'stock' },
    { id: 4, role: 'ASSISTANT', content: 'B', hasToolCalls: false, tokens: 9 },
  ]
  expect(foldChatHistory(messages)).toMatchObject([
    { content: 'Q' },
    { content: 'A\n\nB', tokens: 9, steps: [{ messageId: 3 }] },
  ])
})
