/*
 * Gathers what can be done with messages: the menu of a single one, the commands on a selection,
 * resending, and the confirmation shared with forwarding. buildActionMenu decides what is offered,
 * and run checks the chosen entry again before starting it. Failures in work started by run,
 * exclusively or deleteSelected end in toasting, which stays silent once the user has left the
 * conversation.
 */
import { computed, nextTick, ref } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { collectActions, featureAvailability, messageActionEnabled, type KitAction } from '../../policy'
import { isInactiveGroup } from '../presentation/conversations'
import { isRetryableAttachment, retryAttachmentMessage } from '../presentation/retry'
import type { MessageContext } from '../services/config'
import { useConfirm } from '../widgets/useConfirm'
import {
  isDelivered,
  messageFavoritable,
  messageForwardable,
  messageSelectable,
  revokeWindowOpen,
} from './eligibility'
import type { ListContext } from './listContext'
import { useForwarding } from './useForwarding'
import { useSelection } from './useSelection'

export type MessageActions = ReturnType<typeof useMessageActions>
export type MessageAction = KitAction<MessageContext>

/** What the user can do with one message or with several. */
export function useMessageActions(
  list: ListContext,
  on: { quote: (message: ImMessage) => void; revoked: (message: ImMessage) => unknown },
) {
  const { t, config } = list
  const openMenu = ref('')
  const working = ref(false)
  const confirmation = useConfirm(list.toastError)
  const selection = useSelection(list)
  const forwarding = useForwarding(list, selection, confirmation.ask)
  // Covers both work started through exclusively and a confirmed request that is still running.
  const busy = computed(() => working.value || confirmation.busy.value)
  const hasFavorites = computed(
    () =>
      config.value.showFavorites !== false &&
      featureAvailability(config.value, 'favorite', { registered: !!config.value.favorites }).enabled,
  )
  const collectable = computed(() => selection.every(isFavoritable))
  const canDelete = computed(() => isAllowed({ id: 'delete' }))

  return {
    openMenu,
    busy,
    confirmation,
    selection,
    forwarding,
    hasFavorites,
    collectable,
    hasActions,
    buildActionMenu,
    run,
    resend,
    collectSelected,
    deleteSelected,
    reset,
  }

  // Closes whatever refers to messages of the conversation being left. working is not touched:
  // exclusively clears it when its work ends.
  function reset() {
    openMenu.value = ''
    confirmation.request.value = null
    forwarding.close()
    selection.end()
  }

  function isAllowed({ id }: Pick<MessageAction, 'id'>) {
    return messageActionEnabled(config.value, id)
  }

  function isFavoritable(message: ImMessage) {
    return messageFavoritable(message, config.value.referenceForwarder?.types)
  }

  function contextOf(message: ImMessage): MessageContext {
    return {
      client: list.client.value,
      conversation: list.conversation(),
      conversationId: list.conversationId(),
      message,
      isSelf: list.isOwn(message),
    }
  }

  function hasActions(message: ImMessage) {
    // Without a host builder, a permitted delete entry already proves that the menu has something
    // in it, so nothing needs building. A builder may leave that entry out, so its menu has to be
    // built to know.
    const isBuiltByHost = config.value.messageActionsBuilder && message.sdkStatus !== 'revoked'
    return (!isBuiltByHost && canDelete.value) || buildActionMenu(message).length > 0
  }

  function buildActionMenu(message: ImMessage): MessageAction[] {
    const isRevoked = message.sdkStatus === 'revoked'
    const isRevocable =
      isDelivered(message) && revokeWindowOpen(message, list.client.value.now()) && list.isOwn(message)
    // isOffered says whether the message itself suits the action; whether the configuration
    // permits it is checked afterwards. A revoked message can still be deleted but not quoted.
    const offers: [id: string, label: string, isOffered: boolean, run: () => unknown][] = [
      [
        'forward',
        '转发',
        messageForwardable(message),
        () => forwarding.openForwardPicker('individual', message),
      ],
      ['collect', '收藏', hasFavorites.value && isFavoritable(message), () => collect([message])],
      ['select', '多选', messageSelectable(message), () => selection.begin(message)],
      ['quote', '引用', !isRevoked && !isInactiveGroup(list.conversation()), () => on.quote(message)],
      ['revoke', '撤回', isRevocable, () => exclusively(() => revokeMessage(message))],
      ['delete', '删除', true, () => list.request('messages.deleteForCurrentUser', naming(message))],
    ]
    const builtIn = offers
      .filter(([id, , isOffered]) => isOffered && isAllowed({ id }))
      .map(([id, label, , run]) => ({ id, label: t(label), run }))
    const builder = isRevoked ? undefined : config.value.messageActionsBuilder
    // The builder gets a copy of the array, so adding or removing entries there leaves builtIn
    // intact. The result is filtered once more, because a builder may return an entry that the
    // configuration forbids.
    return collectActions<MessageContext>(() => builder?.(contextOf(message), [...builtIn]), builtIn).filter(
      isAllowed,
    )
  }

  async function run(action: MessageAction, message: ImMessage) {
    // working is not set here: the revoke entry sets it through exclusively, which would refuse to
    // start if busy were already true.
    if (action.disabled || busy.value || !isAllowed(action)) return
    const isCurrent = list.current()
    // Handed to the action so that a long one can ask, between its steps, whether to go on.
    const canPerformAction = (feature: string) => isCurrent() && list.enabled(feature)
    openMenu.value = ''
    // The closed menu is rendered before the action starts. Conversation and permission may change
    // in that time, hence the second check.
    await nextTick()
    if (isCurrent() && isAllowed(action))
      await toasting(() => action.run({ ...contextOf(message), canPerformAction }))
  }

  async function toasting(work: () => unknown) {
    const isCurrent = list.current()
    try {
      await work()
    } catch (failure) {
      if (isCurrent()) list.toastError(failure)
    }
  }

  // Runs one piece of work at a time; a call made while busy is dropped, not queued. toasting
  // catches what the work throws, so working is also cleared after a failure.
  async function exclusively(work: () => Promise<unknown>) {
    if (busy.value) return
    working.value = true
    await toasting(work)
    working.value = false
  }

  // Carries the id both singly and as a list, so one shape serves retrying and deleting.
  function naming({ conversationId, clientMsgId }: ImMessage) {
    return { conversationId, clientMessageId: clientMsgId, clientMessageIds: [clientMsgId] }
  }

  function resend(message: ImMessage) {
    return exclusively(() =>
      isRetryableAttachment(message)
        ? retryAttachmentMessage(list.client.value, message)
        : list.request('messages.retry', naming(message)),
    )
  }

  async function revokeMessage(message: ImMessage) {
    const isCurrent = list.current()
    const { conversationId, clientMsgId } = message
    await list.request('messages.revoke', { conversationId, clientMessageId: clientMsgId })
    if (!isCurrent()) return
    // Information already on the message is kept; otherwise the current user and the client's
    // clock supply it. The listener gets a changed copy, and the message passed in stays as it
    // was.
    const revokeInfo = message.revokeInfo ?? {
      operatorId: list.userId(),
      operatorName: null,
      recalledAt: String(list.client.value.now()),
    }
    await on.revoked({ ...message, sdkStatus: 'revoked', status: 1, revokeInfo })
  }

  async function collect(messages: readonly ImMessage[]) {
    for (const { clientMsgId } of messages) {
      // Checked before each message, so losing the feature midway ends the loop without the
      // success toast.
      if (!hasFavorites.value) return
      await config.value.favorites!.add(clientMsgId)
    }
    list.toast('已收藏')
  }

  async function collectSelected() {
    if (collectable.value) await exclusively(() => collect(selection.messages.value))
    else list.toast('所选消息包含不支持收藏的类型')
  }

  function deleteSelected() {
    // Stops before asking when nothing is selected, as the confirmation would have nothing to
    // delete.
    if (busy.value || !selection.ids.value.length) return
    confirmation.ask({
      title: t('删除消息？'),
      detail: t('删除选中的消息？'),
      confirmText: t('删除'),
      danger: true,
      // The ids are read when the user confirms, not when the question appears. After a failure
      // the selection stays, so the deletion can be tried again.
      run: () =>
        toasting(async () => {
          const isCurrent = list.current()
          await list.request('messages.deleteForCurrentUser', {
            conversationId: list.conversationId(),
            clientMessageIds: selection.ids.value,
          })
          if (isCurrent()) selection.end()
        }),
    })
  }
}
