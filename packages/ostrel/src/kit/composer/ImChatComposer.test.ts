/*
 * Mounts the composer over a fake client and checks what it sends, what it keeps for later and
 * what it shows. `hold` keeps a call to the client open until it is released, so a test can type,
 * press Enter or change the conversation while something is under way. Conversations change
 * through the props of one mounted composer, which is where text, files and late results could end
 * up in the wrong place.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it } from 'vitest'
import { deferred } from '../../engine/promises'
import type { ImMessage } from '../../engine/recordTypes'
import { chatWith, fakeClient, ME, message } from '../messages/testing'
import type { RecorderCallbacks } from '../services/config'
import { takeOverUnsent, uploadQueueFor } from '../services/unsent'
import ImChatComposer from './ImChatComposer.vue'

const GROUP = chatWith('9', { conversationId: 'g_9', groupId: '9' })

/**
 * `own` is laid over the user's own member record, for example to mute them.
 */
async function openComposer(props = {}, own = {}) {
  const fake = fakeClient()
  fake.answers['groups.get'] = () => ({ groupId: '9' })
  // The id of 甲 has 19 digits, more than a JavaScript number holds exactly, so it has to stay a
  // string all the way into the sent mentions.
  fake.answers['groups.members'] = () => [
    { userId: ME, memberRole: 0, ...own },
    { userId: '1934567890123456789', nickname: '甲' },
  ]
  const composer = mount(ImChatComposer, {
    props: { client: fake.client, conversation: chatWith('2'), ...props },
    attachTo: document.body,
  })
  await flushPromises()
  const field = () => composer.get('textarea')
  return {
    ...fake,
    composer,
    field,
    messages: () => fake.sent('sendMessage').map((args) => args?.message as ImMessage),
    async enter(init = {}) {
      await field().trigger('keydown', { key: 'Enter', ...init })
      await flushPromises()
    },
    async press(text: string) {
      // The wanted text may come later than one flush, so this waits up to 20 seconds for it
      // before it looks for the button.
      await expect.poll(() => composer.text(), { timeout: 20_000 }).toContain(text)
      await composer
        .findAll('button')
        .findLast((button) => button.text().endsWith(text))!
        .trigger('click')
      await flushPromises()
    },
  }
}

describe('the composer', () => {
  it('sends once on Enter, and not on the Enter of an input method or with Shift', async () => {
    const { field, enter, messages, hold } = await openComposer()
    await field().setValue(' 你好 ')
    // Browsers report key code 229 for a key that an input method is handling, so it has to count
    // even where `isComposing` is not set.
    for (const init of [{ isComposing: true }, { keyCode: 229 }, { shiftKey: true }]) await enter(init)
    expect(messages()).toEqual([])

    // With the first send held open, the second Enter falls into the middle of it and must not
    // send the same text again.
    const release = hold('sendMessage')
    await enter()
    await enter()
    release()
    await flushPromises()
    expect(messages()).toMatchObject([{ receiverId: '2', content: '{"text":"你好"}', ex: null, quote: null }])
    expect(field().element.value).toBe('')
  })

  it('closes at the notice of a mute, and opens again at its end', async () => {
    const { composer, answers, emit } = await openComposer({ conversation: GROUP })
    // The member list changes before the event goes out. The notice itself carries only a type, so
    // the composer has to ask again to learn the new state.
    const notice = async (type: number, isMuted: boolean) => {
      answers['groups.members'] = () => [{ userId: ME, memberRole: 0, muted: isMuted }]
      emit('messageChanged', message(1, { ...GROUP, contentType: 'ntf.system', content: `{"type":${type}}` }))
      await flushPromises()
    }
    await notice(7, true)
    // The record says muted but gives no end, which reads as a mute without a limit.
    expect(composer.text()).toBe('你已被禁言，剩余 长期')
    await notice(8, false)
    expect(composer.find('textarea').exists()).toBe(true)
  })

  it('stores quick messages one after the other, and gives back what could not be stored', async () => {
    const { field, enter, messages, answers, hold } = await openComposer()
    const write = async (text: string) => {
      await field().setValue(text)
      await enter()
    }
    // `so` is under way and `na` waits behind it, so just one message has been handed over until
    // the release. The `x` typed meanwhile must stay in the field.
    const release = hold('sendMessage')
    await write('so')
    await write('na')
    await field().setValue('x')
    expect(messages()).toHaveLength(1)
    release()
    await flushPromises()
    expect(messages().map(({ content }) => content)).toEqual(['{"text":"so"}', '{"text":"na"}'])
    expect(field().element.value).toBe('x')

    // Both texts are on their way when this fails. They must return in the order they were
    // written, ahead of 三, each on its own line.
    const refused = deferred()
    answers.sendMessage = () => refused.promise
    await write('一')
    await write('二')
    await field().setValue('三')
    refused.reject(new Error('失败'))
    await flushPromises()
    expect(field().element.value).toBe('一\n二\n三')
  })

  it('drops a quote that its writer has taken back', async () => {
    const quote = message(1)
    const { composer, stored, emit } = await openComposer({ quote, draftText: '好' })
    stored.push({ ...quote, sdkStatus: 'revoked' })
    // The quoted message is not stored when the composer opens, which can already emit
    // `clearQuote`, so only the increase counts.
    const before = composer.emitted('clearQuote')?.length ?? 0
    emit('messagesChanged', { conversationId: 'si_1_2' })
    await flushPromises()
    expect(composer.emitted('clearQuote')).toHaveLength(before + 1)
  })

  it('keeps text and mentions with their conversation', async () => {
    const { composer, field, enter, messages } = await openComposer({ conversation: GROUP })
    await field().setValue('hi@')
    await flushPromises()
    await composer.get('.osl-mention-picker input').setValue(true)
    await composer.setProps({ conversation: chatWith('2') })
    expect(field().element.value).toBe('')

    await composer.setProps({ conversation: GROUP })
    await flushPromises()
    await enter()
    expect(messages()).toMatchObject([
      { groupId: '9', content: '{"text":"hi @甲"}', ex: '{"mentions":["1934567890123456789"]}' },
    ])
  })

  it('keeps pasted files with their conversation, and sends them there although another one is open', async () => {
    const { composer, client, field, hold, messages } = await openComposer()
    const files = [new File(['x'], 'a.pdf'), new File(['x'], 'b.pdf')]
    const waiting = () => composer.findAll('.osl-pasted-files li').length
    const open = (id: string) => composer.setProps({ conversation: chatWith(id) })
    // Files that are merely chosen still wait above the field, so they are left out and only those
    // handed over for upload count.
    const queued = (id: string) =>
      uploadQueueFor(client)
        .list(chatWith(id).conversationId)
        .filter(({ state }) => state !== 'chosen').length
    await field().trigger('paste', { clipboardData: { files } })
    await open('3')
    expect(waiting()).toBe(0)
    await open('2')
    expect(waiting()).toBe(2)

    // Never released, so started files stay in the queue and can be counted.
    hold('attachments.upload')
    const release = hold('sendMessage')
    await field().setValue('见附件')
    await field().trigger('keydown', { key: 'Enter' })
    await open('3')
    // The files must not start before the text is stored. Once it is, both go to conversation 2,
    // where Enter was pressed, although 3 is open.
    expect(queued('2')).toBe(0)
    release()
    await flushPromises()
    expect(messages()).toHaveLength(1)
    expect([queued('2'), queued('3')]).toEqual([2, 0])
    await open('2')
    expect(waiting()).toBe(0)
  })

  // HTML beside the file marks copied cells, whose picture is not wanted. Plain text beside it
  // does not, so that file is taken.
  it.each([
    ['a copied file', ['text/plain', 'Files'], 1],
    ['the cells of a spreadsheet as text', ['text/plain', 'text/html', 'Files'], 0],
  ])('takes %s', async (_, types, count) => {
    const { composer, field } = await openComposer()
    await field().trigger('paste', { clipboardData: { files: [new File(['x'], 'a.png')], types } })
    expect(composer.findAll('.osl-pasted-files li')).toHaveLength(count)
  })

  it('has pasted files wait for the user’s next client', async () => {
    const first = await openComposer()
    await first.field().trigger('paste', { clipboardData: { files: [new File(['x'], 'a.pdf')] } })
    first.composer.unmount()
    const { client } = fakeClient()
    // What waits is moved over before the next composer opens, so the new client already holds the
    // file when it mounts.
    takeOverUnsent(client, first.client)
    const next = await openComposer({ client })
    expect(next.composer.get('.osl-pasted-files').text()).toContain('a.pdf')
  })

  it('keeps a recording that finds the queue full', async () => {
    let recorder!: RecorderCallbacks
    const voice = (callbacks: RecorderCallbacks) => ((recorder = callbacks), { async start() {}, stop() {} })
    const { composer, client, press, hold } = await openComposer({ config: { mediaCapture: { voice } } })
    hold('attachments.upload')
    // Eight uploads that never end fill the queue. The recording cannot start as a ninth and has
    // to wait among the pasted files instead of being lost.
    for (let i = 0; i < 8; i++) uploadQueueFor(client).start(new File(['x'], `${i}.txt`), chatWith('2'))
    await press('录音')
    recorder.recorded(new File(['x'], 'voice.m4a', { type: 'audio/mp4' }), 50)
    await flushPromises()
    expect(composer.get('.osl-pasted-files').text()).toContain('voice.m4a')
  })

  it('sends a card without erasing the typed text', async () => {
    const config = { hostDirectory: { list: () => [{ userId: '4' }, { userId: '5', nickname: '乙' }] } }
    const { field, press, messages } = await openComposer({ config })
    await field().setValue('还没写完')
    // These presses open the attachment menu, then the card panel, then pick the entry with that
    // nickname.
    for (const button of ['添加附件', '名片', '乙']) await press(button)
    expect(messages()).toMatchObject([
      { contentType: 'x.vemla.card', content: '{"userId":"5","name":"乙","avatar":""}' },
    ])
    expect(field().element.value).toBe('还没写完')
  })

  it('lets neither a late recording nor a late file land in another conversation', async () => {
    let recorder!: RecorderCallbacks
    let pick!: (file: File) => void
    // The test keeps both the recorder's callbacks and the picker's `resolve`, so it can deliver
    // each result after the conversation has changed.
    const mediaCapture = {
      voice: (callbacks: RecorderCallbacks) => ((recorder = callbacks), { start() {}, stop() {} }),
      pickFile: () => new Promise((resolve) => (pick = resolve)),
    }
    const { composer, press, client } = await openComposer({ config: { mediaCapture } })
    for (const button of ['录音', '添加附件', '文件']) await press(button)
    await composer.setProps({ conversation: chatWith('3') })
    recorder.recorded(new File(['x'], 'voice.m4a'), 2)
    pick(new File(['x'], 'a.txt'))
    await flushPromises()
    // Both queues are checked, since a late file may neither follow to the new conversation nor be
    // left behind in the old one.
    expect(['si_1_2', 'si_1_3'].flatMap((id) => uploadQueueFor(client).list(id))).toEqual([])
  })

  it('drops the quote of a message that is gone', async () => {
    const { composer } = await openComposer({ quote: message(1) })
    expect(composer.emitted('clearQuote')).toHaveLength(1)
  })

  it('tells a muted member how long it lasts', async () => {
    // 150 000 ms are two and a half minutes, and a started minute counts in full, so 3 are shown.
    const { composer } = await openComposer({ conversation: GROUP }, { muteUntil: Date.now() + 150_000 })
    expect(composer.text()).toBe('你已被禁言，剩余 3 分钟')
  })
})
