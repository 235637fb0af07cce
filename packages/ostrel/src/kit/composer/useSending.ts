import { encode } from '../../engine/json'
import type { ImMessage } from '../../engine/recordTypes'
import { assertFeature, previewText, sendFeatureOf } from '../../policy'
import { messagePreview } from '../presentation/preview'
import type { MediaMetadata } from '../services/attachments'
import { newMessageTo } from '../services/outgoing'
import { uploadQueueFor } from '../services/uploadQueue'
import { reporting, type Composer } from './composerContext'
import { mentionIds } from './mentions'
import type { ComposerDraft } from './useDraft'

export type Sending = ReturnType<typeof useSending>

/** Every way out of the composer. Each answers whether the client or the upload queue has taken the message. */
export function useSending(composer: Composer, draft: ComposerDraft, onSent: () => void) {
  const { config, sending } = composer

  return { sendText, sendComposed, sendFile, quotePreview }

  function quotePreview(quote: ImMessage) {
    return previewText(config.value, quote, (message) => messagePreview(message, composer.t))
  }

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

  function sendText() {
    return send('txt', encode({ text: draft.text.value.trim() }), draft.noteForSending())
  }

  /** A card, a place or a favourite takes the quote with it and leaves the typed text alone. */
  function sendComposed(contentType: string, content: string) {
    const isCurrent = composer.current()
    const quote = composer.quote()
    return send(contentType, content, () => isCurrent() && composer.quote() === quote)
  }

  async function send(contentType: string, content: string, finish: () => boolean) {
    if (sending.value || composer.isBlocked()) return false
    const isCurrent = composer.current()
    const mentions = mentionIds(draft.mentions.value)
    let isAccepted = false
    sending.value = true
    composer.panel.value = ''
    await reporting(composer, async () => {
      const ex = mentions.length ? encode({ mentions }) : null
      const message = {
        ...newMessageTo(composer.conversation()),
        contentType,
        content,
        ex,
        quote: quoteRecord(16),
      }
      await composer.request('sendMessage', { message })
      isAccepted = true
      if (!finish()) return
      composer.clearQuote()
      onSent()
    })
    if (isCurrent()) sending.value = false
    return isAccepted
  }

  function sendFile(file: File, { metadata, alone }: { metadata?: MediaMetadata; alone?: boolean } = {}) {
    if (composer.isBlocked() || !composer.enabled(sendFeatureOf(file.type))) return false
    try {
      uploadQueueFor(composer.client.value).start(file, composer.conversation(), {
        metadata,
        ...(!alone && { mentions: mentionIds(draft.mentions.value), quote: quoteRecord() }),
        assertSend(kind) {
          assertFeature(config.value, 'showComposer')
          assertFeature(config.value, sendFeatureOf(kind))
        },
      })
    } catch (failure) {
      composer.toastError(failure)
      return false
    }
    if (!alone) composer.clearQuote()
    return true
  }
}

/** Never through the middle of an emoji. */
function cut(text: string, length?: number) {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
}
