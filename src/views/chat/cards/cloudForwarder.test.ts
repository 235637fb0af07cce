/*
 * Checks when a forward is refused before anything is created, and how repeated attempts are tied
 * to one task. The cloud API is mocked, so the requests themselves are compared.
 */
import type { ImMessage } from 'ostrel'
import { expect, test, vi } from 'vitest'
import { createChatReference, getChatReference, retryChatReference } from '@/api/cloud/chat'
import { createCloudForwarder } from './cloudForwarder'

vi.mock('@/api/cloud/chat')
vi.mock('@/ui', () => ({ message: { info: vi.fn() } }))

const card = { contentType: 'x.oa.cloud.file', content: '{"schemaVersion":1,"reference":"r1"}' } as ImMessage
const create = vi.mocked(createChatReference)

function setUp({ download = true, isSameSession = true } = {}) {
  // Drops answers left by an earlier case, so the answer for getChatReference has to be set after
  // it.
  vi.resetAllMocks()
  vi.mocked(getChatReference).mockResolvedValue({ file: { id: 7, permissions: { download } } } as never)
  const { send } = createCloudForwarder(() => isSameSession)
  // Each call goes through the same forwarder, which is what lets a second attempt find the
  // unfinished first one.
  return () => send(card, { groupId: '1900000000000000009' }, () => true)
}

test.each([{ download: false }, { isSameSession: false }])('sends nothing with %o', async (state) => {
  await expect(setUp(state)()).rejects.toThrow(/\S/)
  expect(create).not.toHaveBeenCalled()
})

// Attempt one times out, two reuses its requestId and comes back failed as r2, three retries r2,
// and four creates again. So create is called three times in four attempts.
test('retries name the same task, one under way is no failure, and the next forward is a new task', async () => {
  const forward = setUp()
  create.mockRejectedValueOnce(new Error('timeout'))
  create.mockResolvedValueOnce({ referenceId: 'r2', status: 'failed' })
  create.mockResolvedValue({ referenceId: 'r3', status: 'sent' })
  vi.mocked(retryChatReference).mockResolvedValue({ referenceId: 'r2', status: 'sending' })
  await expect(forward()).rejects.toThrow('timeout')
  await expect(forward()).rejects.toThrow(/\S/)
  await forward()
  expect(retryChatReference).toHaveBeenCalledWith('r2')
  await forward()

  const [first, second, third] = create.mock.calls.map(([request]) => request)
  expect(first).toMatchObject({ fileId: 7, mode: 'copy', targetId: '1900000000000000009' })
  expect(second!.requestId).toBe(first!.requestId)
  expect(third!.requestId).not.toBe(first!.requestId)
})
