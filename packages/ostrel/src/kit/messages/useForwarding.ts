/*
 * Forwards the selected messages to another conversation, one by one or as one merged record.
 * openForwardPicker fills targets, choose asks for confirmation, and only then does
 * forwardSelected read the messages again and send them. The selection is shared with the caller
 * and also serves as the list of what is still to be sent.
 */
import { ref, shallowRef } from 'vue'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import { isInactiveGroup } from '../presentation/conversations'
import { worded } from '../presentation/wording'
import { newMessageTo } from '../services/outgoing'
import { actionToast } from '../services/toast'
import type { ConfirmRequest } from '../widgets/useConfirm'
import { messageForwardable } from './eligibility'
import { forwardContent, mergedRecord, type MessageBody } from './forwardContent'
import type { ListContext } from './listContext'
import type { Selection } from './useSelection'

export type ForwardMode = 'individual' | 'merged'

const NOT_FORWARDABLE = '所选消息已失效或不支持转发'

export function useForwarding(
  list: ListContext,
  selection: Selection,
  ask: (request: ConfirmRequest) => void,
) {
  const { t } = list
  const mode = ref<ForwardMode>('individual')
  /** Set while the picker is open. */
  const targets = shallowRef<ImConversation[]>()

  return { mode, targets, openForwardPicker, choose, close }

  function isAllowed(wanted = mode.value) {
    return list.enabled(wanted === 'merged' ? 'forwardMerged' : 'forwardSingle')
  }

  async function openForwardPicker(wanted: ForwardMode, message?: ImMessage) {
    if (!isAllowed(wanted)) return
    // A message given directly replaces the whole selection, so one message and several take the
    // same path from here on.
    if (message) selection.ids.value = [message.clientMsgId]
    if (!selection.forwardable.value) return list.toast(NOT_FORWARDABLE)
    const isCurrent = list.current()
    mode.value = wanted
    try {
      const conversations = await list.request<ImConversation[]>('conversations.list')
      if (isCurrent()) targets.value = conversations.filter((conversation) => !isInactiveGroup(conversation))
    } catch (failure) {
      if (isCurrent()) list.toastError(failure)
    }
  }

  function close() {
    targets.value = undefined
  }

  function choose(target: ImConversation) {
    if (!selection.forwardable.value) return list.toast(NOT_FORWARDABLE)
    ask({
      title: t('确认转发'),
      detail: worded(t, '转发给“{p0}”？', target.name || target.targetId),
      run: () => forwardSelected(target),
    })
  }

  async function forwardSelected(target: ImConversation) {
    const isCurrent = list.current()
    // Asked again after the reading and after each single message, so leaving the conversation or
    // losing the feature stops the work between two messages.
    const canContinue = () => isCurrent() && isAllowed()
    if (!canContinue()) return
    try {
      const messages = await readSelected()
      if (!canContinue()) return
      if (!messages) return list.toast(NOT_FORWARDABLE)
      if (mode.value === 'merged') {
        // One message that needs the reference forwarder is enough to refuse the merged record,
        // since that forwarder sends messages singly.
        if (messages.some(forwarderOf)) return list.toast('此类消息不支持合并转发，请选择逐条转发')
        await send(target, mergedRecord(list.conversation()?.name, messages))
      } else {
        for (const message of messages) {
          const forwarder = forwarderOf(message)
          await (forwarder
            ? forwarder.send(message, target, canContinue)
            : send(target, forwardContent(message)))
          // What was sent leaves the selection at once. If the third of five fails, three stay
          // selected, and another attempt does not send the first two again.
          if (isCurrent()) selection.drop([message.clientMsgId])
          if (!canContinue()) return
        }
      }
      if (!isCurrent()) return
      close()
      selection.end()
    } catch (failure) {
      if (isCurrent()) actionToast(t('部分消息未转发，已保留未完成项。') + list.errorText(failure))
    }
  }

  /** As they are stored now: one may have been revoked while the picker was open. */
  async function readSelected() {
    const clientMessageIds = selection.messages.value.map(({ clientMsgId }) => clientMsgId)
    const stored = await list.request<ImMessage[]>('messages.getMany', { clientMessageIds })
    const usable = stored.filter(
      (message) => message.conversationId === list.conversationId() && messageForwardable(message),
    )
    // Restores the order of the selection, whatever order the store answers in. An id without a
    // usable message adds nothing, which the length check below notices.
    const messages = clientMessageIds.flatMap(
      (id) => usable.find(({ clientMsgId }) => clientMsgId === id) ?? [],
    )
    // All or nothing: if one of three selected messages is no longer usable, the result is
    // undefined and none is sent. An empty selection gives undefined too.
    return messages.length && messages.length === clientMessageIds.length ? messages : undefined
  }

  function forwarderOf({ contentType }: ImMessage) {
    const forwarder = list.config.value.referenceForwarder
    return forwarder?.types.includes(contentType) ? forwarder : undefined
  }

  // The body is spread last, so its fields win over those of the new message.
  function send(target: ImConversation, body: MessageBody) {
    return list.request('sendMessage', { message: { ...newMessageTo(target), ...body } })
  }
}
