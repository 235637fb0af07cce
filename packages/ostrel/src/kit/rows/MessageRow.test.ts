/*
 * Mounts message rows together with their dialogs over a fake client and checks what the reader
 * sees. show() wraps them in a small list component that provides the kit and the row context, and
 * message() builds records with default fields. The request and media mocks are shared by the
 * tests, so they are reset before each one, and media.resolve then answers with a blob address
 * unless a test overrides it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { OstrelError } from '../../engine/errors'
import type { ImMessage } from '../../engine/recordTypes'
import { createKitTextTranslator } from '../english'
import type { KitClient, UIKitConfig } from '../services/config'
import { provideKit } from '../services/context'
import MessageDialogs from './MessageDialogs.vue'
import MessageRow from './MessageRow.vue'
import { provideMessageRows } from './rowContext'

const request = vi.fn()
const media = { resolve: vi.fn(), invalidate: vi.fn() }
const client = { request, media, on: () => () => {}, getSessionSnapshot: () => ({ userId: '1' }) }

/**
 * Runs on through the whole file, so each built message has its own id.
 */
let count = 0
/**
 * The extra fields are spread last and can replace any default, the content included.
 */
const message = (contentType: string, content: object, fields: Partial<ImMessage> = {}) =>
  ({
    conversationId: 'g_5',
    clientMsgId: `m${++count}`,
    senderId: '2',
    sendTime: '1000',
    sdkStatus: 'sent',
    contentType,
    content: JSON.stringify(content),
    ...fields,
  }) as ImMessage
const picture = (name: string) => message('img', { url: `https://x/${name}` })

function show(messages: ImMessage[], config: UIKitConfig = {}) {
  // Providing works only during a component's setup, hence this wrapper around the rows.
  const list = defineComponent(() => {
    const kit = provideKit(
      () => config,
      () => client as unknown as KitClient,
    )
    provideMessageRows(kit, {
      conversation: () => null,
      conversationId: () => 'g_5',
      selfProfile: () => null,
      memberAvatar: () => '',
      messages: () => messages,
      geovisToken: () => '',
    })
    // Each row also gets the message before it; the first one gets undefined.
    const rows = () =>
      messages.map((each, index) => h(MessageRow, { message: each, previous: messages[index - 1] }))
    return () => h('div', { class: 'osl-root' }, [h(MessageDialogs), ...rows()])
  })
  // Attached to the real document because the file preview is looked up there and not in the
  // wrapper.
  return mount(list, { attachTo: document.body })
}

beforeEach(() => {
  request.mockReset()
  media.invalidate.mockReset()
  // The 'blob:' prefix lets a test tell a resolved address from the one in the message.
  media.resolve.mockReset().mockImplementation(async ({ url }) => ({ url: `blob:${url}` }))
})
afterEach(() => vi.unstubAllGlobals())

it('divides messages that are more than five minutes apart', () => {
  // The first gap is 300,000 ms, exactly five minutes, and the second 300,001 ms, just over it.
  // The last message has the time 0.
  const times = ['1000', '301000', '601001', '0']
  const list = show(times.map((sendTime) => message('txt', { text: 'x' }, { sendTime })))
  expect(list.findAll('.osl-time-divider')).toHaveLength(2)
})

it('translates what the kit says and nothing that people wrote', () => {
  // The message text and the sender's name are ordinary interface words, so a translation applied
  // to them by mistake would show.
  const list = show(
    [
      message(
        'txt',
        { text: '重发' },
        { senderId: '1', sdkStatus: 'failed', failureCode: 'message_recipient_blocked' },
      ),
      message('txt', {}, { sdkStatus: 'revoked', senderName: '图片' }),
    ],
    { formatText: createKitTextTranslator('en-US') },
  )
  expect(list.get('.osl-text-message').text()).toBe('重发')
  expect(list.get('.osl-failure-notice').text()).toBe('This person has blocked you')
  // The failure notice already gives the reason, so the separate hint must not repeat it.
  expect(list.find('.osl-message-relationship-hint').exists()).toBe(false)
  expect(list.get('.osl-revoked-message').text()).toBe('图片 recalled a message')
})

it('draws a message itself when the host’s builder throws', () => {
  const list = show([message('txt', { text: '<b>[1,2]</b>' })], {
    messageContentBuilder: () => {
      throw new Error('broken')
    },
  })
  // The text has to come out literally: had the tags been rendered as markup, they would be
  // missing here.
  expect(list.get('.osl-bubble').text()).toBe('<b>[1,2]</b>')
})

it('fetches a picture only when it comes near', async () => {
  // Takes the callback that the stubbed observer receives, so the test itself decides when the
  // picture comes into view.
  let report: (entries: object[]) => void = () => {}
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: typeof report) {
        report = callback
      }
      observe() {}
      disconnect() {}
    },
  )
  media.resolve.mockRejectedValue(new OstrelError('network_unavailable'))
  const list = show([picture('a')])
  await flushPromises()
  expect(media.resolve).not.toHaveBeenCalled()
  report([{ isIntersecting: true }])
  await flushPromises()
  // As resolving fails, the row falls back to the message's own address, without the 'blob:'
  // prefix.
  expect(list.get('img.osl-image').attributes('src')).toBe('https://x/a')
})

it('browses only the pictures of a forwarded record, and fetches a failed one anew', async () => {
  // The 7 is no record and must be dropped. With the outside picture left out too, two remain,
  // hence "2 / 2" below.
  const list = show([picture('outside'), message('forward', { messages: [picture('a'), 7, picture('b')] })])
  await list.get('.osl-forward-card').trigger('click')
  await list.get('.osl-forward-detail .osl-image-link').trigger('click')
  await flushPromises()
  const gallery = list.get('.osl-media-gallery')
  // Only the next resolve fails, which is the one for picture b; the retry gets the default answer
  // again.
  media.resolve.mockRejectedValueOnce(new OstrelError('attachment_load_failed'))
  await gallery.trigger('keydown', { key: 'ArrowRight' })
  // Already at the last picture, so this second press must not move the gallery on.
  await gallery.trigger('keydown', { key: 'ArrowRight' })
  await flushPromises()
  expect(gallery.text()).toContain('2 / 2')
  await gallery.get('.osl-media-gallery-error button').trigger('click')
  await flushPromises()
  expect(media.invalidate).toHaveBeenCalledOnce()
  expect(gallery.get('img').attributes('src')).toBe('blob:https://x/b')
})

it('keeps a late profile off another person’s card', async () => {
  // Holds the requests open, so the test can answer them late and in its own order.
  const answers: ((profile: object) => void)[] = []
  request.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const list = show(['7', '8'].map((userId) => message('x.vemla.card', { userId, name: `P${userId}` })))
  for (const card of list.findAll('.osl-contact-card')) await card.trigger('click')
  // Answers the request of the first card, for person 7, while the card of person 8 is open. The
  // second request stays unanswered, so the heading must still be the name from the message.
  answers[0]({ nickname: 'Late' })
  await flushPromises()
  expect(list.get('.osl-contact-card-modal h3').text()).toBe('P8')
})

it.each([
  [{ name: 'a.zip', size: 200_000_000 }, '', '文件过大'],
  [{ name: 'a.pdf' }, '<script>', '此格式暂不支持'],
  [{ name: 'a.html' }, '<script>', '<script>'],
  [{ name: 'a.log' }, '', '（空文件）'],
  [{ name: 'a.txt', size: 0 }, '', '（空文件）'],
])('previews the file %j', async (file, bytes, shown) => {
  // Resolving fails for the rows with a size, even a size of 0. The empty a.txt must therefore be
  // reported without its bytes ever arriving.
  if ('size' in file) media.resolve.mockRejectedValue(new OstrelError('attachment_too_large'))
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => new Blob([bytes]) }))
  const list = show([message('file', { ...file, url: 'https://x/f' })])
  await list.get('.osl-file-link').trigger('click')
  // The preview appears after several asynchronous steps, so the check is repeated until it
  // passes.
  await vi.waitFor(() =>
    expect(document.querySelector('.osl-file-preview-content')?.textContent).toContain(shown),
  )
})

it('plays one voice at a time, and says when one fails', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const list = show([75, 0].map((duration) => message('voice', { url: 'blob:v', duration })))
  const [first, second] = list.findAll('.osl-voice-message')
  await first.trigger('click')
  play.mockRejectedValueOnce(new Error('refused'))
  await second.trigger('click')
  await flushPromises()
  // Starting the second voice pauses the first, whose label now offers to continue with all 75
  // seconds left. The second, with a duration of 0, is shown as one second.
  expect(first.attributes('aria-label')).toBe('继续播放语音，剩余75秒')
  expect(second.text()).toBe('播放失败 · 1"')
})
