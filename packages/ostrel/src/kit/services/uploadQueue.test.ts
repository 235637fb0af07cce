/*
 * Drives the upload queue through a fake client and judges it by the requests that it sends and
 * the files that it still lists. Work starts in the background, so the tests flush promises or
 * advance fake timers before they look. The last test covers the attachment helpers without a
 * queue.
 */
import { flushPromises } from '@vue/test-utils'
import { describe, expect, it, vi } from 'vitest'
import { normalizeConversation } from '../../engine/codecs'
import { OstrelError } from '../../engine/errors'
import { deferred } from '../../engine/promises'
import { attachmentContent, fileMimeType } from './attachments'
import { fakeKitClient } from './testing'
import { takeOverUnsent, uploadQueueFor } from './unsent'

const chat = normalizeConversation({ conversationId: 'si_1_2', targetId: '2' })
/**
 * This id is beyond the integers that a number holds exactly, so it has to stay a string all the
 * way into the message.
 */
const uploaded = { ossId: '9223372036854775807', url: 'https://files.example/a' }
/**
 * Only the reported size is overridden, so a file of 100 MiB costs three bytes of memory.
 */
const file = (name = 'a.pdf', size = 3) =>
  Object.defineProperty(new File(['abc'], name), 'size', { value: size })

describe('the upload queue', () => {
  // The first attempt always uploads and fails in sendMessage. The retry then asks the store:
  // without a record it sends again, a failed record goes through messages.retry, and a sent one
  // needs nothing more.
  it.each([
    [[], { sendMessage: 2, 'messages.retry': 0 }],
    [[{ sdkStatus: 'failed' }], { sendMessage: 1, 'messages.retry': 1 }],
    [[{ sdkStatus: 'sent' }], { sendMessage: 1, 'messages.retry': 0 }],
  ])('retries without a second upload or message when the store has %j', async (stored, counts) => {
    let isRetry = false
    const { client, sent } = fakeKitClient({
      'attachments.upload': () => uploaded,
      'messages.getMany': () => (isRetry ? stored : []),
      // This error isn't marked recoverable, so the file fails at once instead of waiting for
      // another attempt.
      sendMessage: () => isRetry || Promise.reject(new OstrelError('not_connected')),
    })
    const queue = uploadQueueFor(client)
    const id = queue.start(file(), chat)
    await flushPromises()
    expect(queue.list('si_1_2')).toMatchObject([{ state: 'failed', error: { code: 'not_connected' } }])
    isRetry = true
    queue.retry(id)
    await flushPromises()
    expect(queue.list('si_1_2')).toEqual([])
    // The upload's answer stays with the task, so the retry goes straight on to the message.
    expect(sent('attachments.upload')).toHaveLength(1)
    for (const [name, count] of Object.entries(counts)) expect(sent(name)).toHaveLength(count)
    expect(sent('sendMessage')[0]).toMatchObject({
      message: { clientMsgId: id, receiverId: '2', content: expect.stringContaining(uploaded.ossId) },
    })
  })

  it('sends nothing for a cancelled upload and goes on with the next', async () => {
    // Held open so that the first file is cancelled in the middle of its upload.
    const slow = deferred<unknown>()
    const answers = [slow.promise, uploaded]
    const { client, sent } = fakeKitClient({ 'attachments.upload': () => answers.shift() })
    const queue = uploadQueueFor(client)
    const [first, second] = [queue.start(file(), chat), queue.start(file(), chat)]
    await flushPromises()
    expect(queue.list('si_1_2').map(({ state }) => state)).toEqual(['uploading', 'queued'])
    queue.cancel(first)
    // The late answer belongs to an attempt that is no longer the active one, so deliver returns
    // before it sends. The second file has been started by the cancel itself.
    slow.resolve(uploaded)
    await flushPromises()
    expect(sent('sendMessage')).toMatchObject([{ message: { clientMsgId: second } }])
  })

  it('refuses what is empty, too large or too much', () => {
    // Uploads that never finish keep each accepted file in its place.
    const { client } = fakeKitClient({ 'attachments.upload': () => deferred().promise })
    const queue = uploadQueueFor(client)
    const start = (size: number) => () => queue.start(file('a.pdf', size), chat)
    expect(start(0)).toThrow('附件大小')
    expect(start(100 * 2 ** 20 + 1)).toThrow('附件大小')
    // Exactly 100 MiB is still accepted. With it waiting, 29 MiB more exceed the total that may
    // wait, although that file alone would be allowed.
    start(100 * 2 ** 20)()
    expect(start(29 * 2 ** 20)).toThrow('过多')
    // Seven more make eight, and the ninth is refused by number. The refused files above took no
    // place, since the check comes before a file is added.
    for (let count = 1; count < 8; count++) start(1)()
    expect(start(1)).toThrow('过多')
  })

  it('does not let a failed file take the place of others', async () => {
    const { client } = fakeKitClient({ 'attachments.upload': () => Promise.reject(new OstrelError('down')) })
    const queue = uploadQueueFor(client)
    // All eight fail in turn, and failed files aren't counted when room is checked, so a ninth is
    // accepted.
    for (let count = 0; count < 8; count++) queue.start(file(), chat)
    await flushPromises()
    expect(() => queue.start(file(), chat)).not.toThrow()
  })

  // The first file was under way when the line went, so its message may already exist. Its id is
  // looked up with the next client, found, and the file leaves the queue without a sendMessage;
  // the second is unknown there and is sent.
  it('goes on with the next client of its user, without sending anything twice', async () => {
    const former = fakeKitClient({ 'attachments.upload': () => deferred().promise })
    const left = uploadQueueFor(former.client)
    const ids = [left.start(file(), chat), left.start(file('b.pdf'), chat)]
    await flushPromises()
    former.emit('connectionState', { state: 'disconnected', reconnectAttempt: 0 })
    const { client, sent } = fakeKitClient({
      'attachments.upload': () => uploaded,
      'messages.getMany': ({ clientMessageIds }) =>
        (clientMessageIds as string[]).includes(ids[0]!) ? [{ sdkStatus: 'sending' }] : [],
    })
    // Both fake clients have user "1". For another user the queue would discard the files instead.
    takeOverUnsent(client, former.client)
    await flushPromises()
    expect(sent('sendMessage')).toMatchObject([{ message: { clientMsgId: ids[1] } }])
  })

  it('waits for the line as a text does, and gives up only what a good line refuses', async () => {
    vi.useFakeTimers()
    let isDown = true
    const { client, sent, emit } = fakeKitClient({
      'attachments.upload': () =>
        isDown ? Promise.reject(new OstrelError('upload_failed', undefined, true)) : uploaded,
    })
    const line = (state: 'connected' | 'reconnecting') =>
      emit('connectionState', { state, reconnectAttempt: 0 })
    const queue = uploadQueueFor(client)
    const onFailed = vi.fn()
    line('reconnecting')
    queue.start(file(), chat, { onFailed })
    // Without a line the pause has no timer, so a whole hour costs one attempt.
    await vi.advanceTimersByTimeAsync(3_600_000)
    expect(queue.list('si_1_2')).toMatchObject([{ state: 'queued' }])
    isDown = false
    // Ends the pause and sets the count of attempts back to 0.
    line('connected')
    await vi.advanceTimersByTimeAsync(0)
    expect(sent('sendMessage')).toHaveLength(1)

    isDown = true
    queue.start(file('b.pdf'), chat, { onFailed })
    // On a good line the pauses are 5, 10, 20 and 40 s, so the attempts come at 0, 5, 15, 35 and
    // 75 s. After 60 s four have failed; the fifth, within the next minute, is the last.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(onFailed).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(onFailed.mock.calls).toMatchObject([[{ state: 'failed', file: { name: 'b.pdf' } }]])
    vi.useRealTimers()
  })

  // A picture goes as one only if its measures are known and neither they nor its bytes are too
  // large; 20 MiB and one byte is over. A sound needs a known duration to be a voice message.
  // Whatever doesn't qualify is sent as a file, not refused.
  it.each([
    ['scan.tif', 'image/x', 3, { width: 1, height: 1 }, 'img'],
    ['photo.jpg', 'image/x', 3, { width: 8000, height: 6000 }, 'file'],
    ['plan.heic', 'image/x', 3, undefined, 'file'],
    ['large.png', 'image/png', 20 * 2 ** 20 + 1, { width: 1, height: 1 }, 'file'],
    ['voice.m4a', 'audio/mp4', 3, { duration: 2 }, 'voice'],
    ['a song that was chosen.mp3', 'audio/mpeg', 3, undefined, 'file'],
  ])('sends %s, of the type %s, %i bytes and %j, as %s', async (name, type, size, metadata, contentType) => {
    // Makes a picture unreadable. When probing fails, deliver goes on with empty metadata, as for
    // plan.heic; given metadata is used without probing.
    vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
      throw new Error('unreadable')
    })
    const { client, sent } = fakeKitClient({ 'attachments.upload': () => uploaded })
    const chosen = Object.defineProperty(new File(['abc'], name, { type }), 'size', { value: size })
    uploadQueueFor(client).start(chosen, chat, { metadata })
    await flushPromises()
    expect(sent('sendMessage')).toMatchObject([{ message: { contentType } }])
  })
})

it('finds a file’s type and a video’s cover', () => {
  expect(fileMimeType({ name: 'Photo.JPG', type: 'application/octet-stream' })).toBe('image/jpeg')
  // A lookup in a plain object would find the inherited constructor for this extension; the
  // general type must come out.
  expect(fileMimeType({ name: 'a.constructor', type: '' })).toBe('application/octet-stream')
  const video = (url: string, width = 4) =>
    attachmentContent(
      'video',
      { ossId: '1', url },
      { name: 'v', size: 1, mimeType: 'video/mp4' },
      { width, height: 3, duration: 2 },
    )
  // The cover's parameter joins an existing query with "&", but follows a bare "?" directly.
  expect(video('https://f.example/v?a=1').coverUrl).toContain('v?a=1&x-oss-process=')
  expect(video('https://f.example/v?').coverUrl).toContain('v?x-oss-process=')
  expect(() => video('https://f.example/v', 16_385)).toThrow('invalid_attachment_content')
})
