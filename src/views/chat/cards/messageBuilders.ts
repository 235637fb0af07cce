/*
 * Supplies the chat kit with previews, contents and bubbles for cloud files, business documents
 * and voice messages. The builders share the same two parsers, so a message that is drawn as a
 * card also gets the card bubble and a card preview.
 */
import type { ImMessage } from 'ostrel'
import { mediaLink, type UIKitConfig } from 'ostrel/kit'
import { cloneVNode, h, isVNode, type VNode } from 'vue'
import { parseDocumentLink } from '@/utils/chat/documentLink'
import { parseCloudReference } from '@/utils/cloud/reference'
import { translate } from '@/utils/i18n'
import ChatVoicePlayback from '../voice/ChatVoicePlayback.vue'
import BusinessDocumentCard from './BusinessDocumentCard.vue'
import CloudMessageCard from './CloudMessageCard.vue'

/** How the kit shows the application's own kinds of message. Where a builder gives nothing, the kit's way holds. */
export const messageBuilders: UIKitConfig = {
  messagePreviewBuilder: cardPreview,

  // A conversation without a lifecycle state counts as active; in any other state the result is
  // false and the kit's preview holds.
  conversationPreviewBuilder: ({ lastMessage, lastMessageType, groupLifecycle }) =>
    (groupLifecycle?.state ?? 'active') === 'active' &&
    cardPreview({ content: lastMessage ?? '', contentType: lastMessageType }),

  messageContentBuilder({ client, message, isSelf: mine }, renderDefault) {
    const reference = parseCloudReference(message)
    if (reference) return h(CloudMessageCard, { reference, mine })
    const document = parseDocumentLink(message)
    if (document) return h(BusinessDocumentCard, { document, mine })
    // The default is rendered once and handed on as the finished bubble. If it is no VNode, the
    // kit's way holds.
    const bubble = message.contentType === 'voice' && renderDefault()
    if (!isVNode(bubble)) return undefined
    const sourceUrl = mediaLink(message, 'voice')
    return h(ChatVoicePlayback, { client, message, sourceUrl, renderDefault: () => bubble })
  },

  messageBubbleBuilder({ message }, renderDefault) {
    if (!parseCloudReference(message) && !parseDocumentLink(message)) return undefined
    // cloneVNode merges the class with those the bubble already has.
    return cloneVNode(renderDefault() as VNode, { class: 'osl-bubble-card chat-document-bubble' })
  },
}

/**
 * Undefined means that the message is neither kind of card.
 */
function cardPreview(message: Pick<ImMessage, 'content' | 'contentType'>): string | undefined {
  if (parseCloudReference(message)) return translate('cloud.chatPreview')
  const document = parseDocumentLink(message)
  return document ? translate('chat.business.documentPreview', { title: document.title }) : undefined
}
