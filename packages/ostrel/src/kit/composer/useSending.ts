/*
 * Sends what the composer produces along two routes: text and composed messages wait in `line` for
 * one request at a time, while files go to the upload queue. `compose` builds a message from the
 * conversation, mentions and quote, `post` queues it, and `work` settles the promise `post`
 * returned. `sending` is true while the line is worked off. One failed request also fails
 * everything waiting behind it.
 */
import { encode } from '../../engine/json'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import { assertFeature, previewText, sendFeatureOf } from '../../policy'
import { messagePreview } from '../presentation/preview'
import { worded } from '../presentation/wording'
import type { MediaMetadata } from '../services/attachments'
import { newMessageTo } from '../services/outgoing'
import { actionToast } from '../services/toast'
import { uploadQueueFor } from '../services/unsent'
import type { Composer } from './composerContext'
import { mentionIds } from './mentions'
import type { ComposerDraft } from './useDraft'

/**
 * `done` settles the promise of `post`, and `giveBack` runs on failure alone. The first entry of
 * the line is the one being sent.
 */
interface Waiting {
  message: PlainObject
  giveBack: () => void
  done: (isSent: boolean) => void
}

export type Sending = ReturnType<typeof useSending>

/** Every way out of the composer. Each answers whether the client or the upload queue has taken the message. */
export function useSending(composer: Composer, draft: ComposerDraft, onSent: () => void) {
  const { config, sending } = composer
  /** Messages are stored one after the other. */
  const line: Waiting[] = []

  return { sendText, sendComposed, sendFile, quotePreview }

  function quotePreview(quote: ImMessage) {
    return previewText(config.value, quote, (message) => messagePreview(message, composer.t))
  }

  // Without `nameLength` the sender's name stays whole, as for files. Messages cut it to 16.
  function quoteRecord(nameLength?: number) {
    const quote = composer.quote()
    if (!quote) return null
    const preview = cut(quotePreview(quote), 72)
    return encode({
      clientMessageId: quote.clientMsgId,
      contentType: quote.contentType,
      senderId: quote.senderId,
      senderName: cut(quote.senderName ?? '', nameLength),
      preview,
      content: preview,
    })
  }

  /** The field is free at once for the next message. */
  async function sendText() {
    // Composed before `take`, which empties the text, mentions and quote that `compose` reads.
    const message = compose('txt', encode({ text: draft.text.value.trim() }))
    const giveBack = draft.take()
    const isSent = await post(message, giveBack)
    if (isSent) onSent()
    return isSent
  }

  /** A card, a place or a favourite takes the quote with it and leaves the typed text alone. */
  async function sendComposed(contentType: string, content: string) {
    if (composer.isBlocked()) return false
    // Remembered before the wait: a quote picked meanwhile, or one in another conversation, must
    // not be cleared by this send.
    const isCurrent = composer.current()
    const quote = composer.quote()
    const isSent = await post(compose(contentType, content))
    if (!isSent || !isCurrent() || composer.quote() !== quote) return isSent
    composer.clearQuote()
    onSent()
    return true
  }

  function compose(contentType: string, content: string) {
    const mentions = mentionIds(draft.mentions.value)
    return {
      ...newMessageTo(composer.conversation()),
      contentType,
      content,
      ex: mentions.length ? encode({ mentions }) : null,
      quote: quoteRecord(16),
    }
  }

  function post(message: PlainObject, giveBack = () => {}) {
    composer.panel.value = ''
    return new Promise<boolean>((done) => {
      line.push({ message, giveBack, done })
      // Only the entry that finds the line empty starts `work`. Later ones are reached by the loop
      // already running.
      if (line.length === 1) void work()
    })
  }

  async function work() {
    sending.value = true
    try {
      while (line.length) {
        // The entry stays in the line during its request. Taken out earlier, it would leave the
        // line empty, and the next `post` would start a second loop beside this one.
        await composer.request('sendMessage', { message: line[0]!.message })
        line.shift()!.done(true)
      }
    } catch (failure) {
      // Without a user id no error is shown, but the entries are still given back.
      if (composer.userId()) composer.toastError(failure)
      // Those behind it would overtake it.
      for (const { giveBack, done } of line.splice(0).reverse()) {
        // `splice(0)` has emptied the line, so the next `post` starts afresh. With A and B
        // waiting, B is given back first and A last.
        giveBack()
        done(false)
      }
    }
    sending.value = false
  }

  /** With `aloneTo` it leaves mentions and quote to the text, and goes there whatever is open by now. */
  function sendFile(
    file: File,
    { metadata, aloneTo }: { metadata?: MediaMetadata; aloneTo?: ImConversation } = {},
  ) {
    const open = composer.conversation()
    const conversation = aloneTo ?? open
    // `isBlocked` speaks for the open conversation, so it is asked only when the file goes there.
    const isOpen = conversation.conversationId === open.conversationId
    if ((isOpen && composer.isBlocked()) || !composer.enabled(sendFeatureOf(file.type))) return false
    try {
      uploadQueueFor(composer.client.value).start(file, conversation, {
        metadata,
        ...(!aloneTo && { mentions: mentionIds(draft.mentions.value), quote: quoteRecord() }),
        // Reads the config when the queue calls it, so a feature switched off since the file was
        // queued counts.
        assertSend(kind) {
          assertFeature(config.value, 'showComposer')
          assertFeature(config.value, sendFeatureOf(kind))
        },
        onFailed({ error }) {
          const reason = composer.errorText(error)
          actionToast(worded(composer.t, '“{p0}”未能发送：{p1}', file.name, reason))
        },
      })
    } catch (failure) {
      composer.toastError(failure)
      // Tells the caller to keep the file. Voice recording then puts it with the pasted ones.
      return false
    }
    if (!aloneTo) composer.clearQuote()
    return true
  }
}

/** Never through the middle of an emoji. */
function cut(text: string, length?: number) {
  // Lengths count UTF-16 units: "ab😀" cut to 3 ends in half a surrogate pair, which is dropped and
  // leaves "ab".
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
}
