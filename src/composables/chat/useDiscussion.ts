import { promiseTimeout } from '@vueuse/core'
import type { ImConversation, ImWebClient } from 'ostrel'
import { inject, ref, shallowRef, watch, type Ref, type ShallowRef } from 'vue'
import { isHandled } from '@/api/client'
import type { ChatContact } from '@/api/system/chat'
import { useBusinessChatStore, type ChatIntent } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { normalizeDocumentLink, parseDocumentLink } from '@/utils/chat/documentLink'
import { translate } from '@/utils/i18n'
import { newest } from '@/utils/newest'
import { personName } from '@/utils/person'
import { readText, readTexts, writeText } from '@/utils/storage'
import { CHAT_SESSION_KEY } from './useChatSession'
import { groupIdOf, useGroupFounding } from './useGroupFounding'
import { useIntentCheck } from './useIntentCheck'

export type GroupConversation = Pick<
  ImConversation,
  'conversationId' | 'conversationType' | 'targetId' | 'groupId' | 'name'
>

/** What the chat page opens: a group, or a person of the directory. The nonce tells one visit from the next. */
export type ChatTarget = GroupConversation | (ChatContact & { groupId?: undefined; nonce: number })

export interface Discussion {
  target: ShallowRef<ChatTarget | null>
  /** The group in which the record has been discussed before. */
  existing: ShallowRef<GroupConversation | null>
  creating: Ref<boolean>
  start: (contacts: readonly ChatContact[]) => Promise<void>
}

const MAX_GROUP_NAME = 80
/** On a new device the search waits for the whole history, which can take minutes. */
const SEARCH_PATIENCE = 3000

/** Finds the people or the group for a talk about a record. */
export function useDiscussion(intent: ChatIntent): Discussion {
  const chat = useBusinessChatStore()
  const user = useUserStore()
  const { client } = inject(CHAT_SESSION_KEY)!
  const begin = useIntentCheck(intent)
  const found = useGroupFounding()
  const { context, personId } = intent

  const target = shallowRef<ChatTarget | null>(null)
  const existing = shallowRef<GroupConversation | null>(null)
  const creating = ref(false)
  const beginSearch = newest()
  let search = Promise.resolve()

  const groupName = context
    ? `${context.title} · ${translate('chat.business.discussion')}`.slice(0, MAX_GROUP_NAME)
    : ''
  const groupKeys = `kesto-business-group:${user.user?.id}:`
  const groupKey = context?.key ? groupKeys + context.key : ''

  function openPerson(contact: ChatContact): void {
    target.value = { ...contact, name: displayName(contact), groupId: undefined, nonce: intent.id }
  }

  async function openWanted(): Promise<void> {
    // Mostly the directory is there already: then no other dialog flashes up before the talk.
    const known = chat.contact(personId)
    if (known) return openPerson(known)
    const isCurrent = begin()
    await chat.loadContacts().catch(() => undefined)
    if (!isCurrent() || personId === null) return
    const contact = chat.contact(personId)
    if (contact) openPerson(contact)
    else message.info(translate('chat.business.contactUnavailable'))
  }

  async function findExisting(): Promise<void> {
    const im = client.value
    if (!context || !im) return
    const [isNewest, isIntended] = [beginSearch(), begin()]
    const isCurrent = () => isNewest() && isIntended()
    const conversations = await im.conversations.refresh().catch(() => undefined)
    if (!conversations || !isCurrent()) return
    const remembered = groupKey && readText(groupKey)
    const groups = conversations.filter(
      ({ groupId, groupLifecycle }) => groupId && (groupLifecycle?.state ?? 'active') === 'active',
    )
    const group = groups.find(({ groupId }) => groupId === remembered) ?? (await findByName(im, groups))
    if (!isCurrent()) return
    existing.value = group ?? null
    // The name changes with the record's title and the language.
    if (group && groupKey) writeText(groupKey, group.groupId!)
  }

  /** Another record can have the same title: its group is known by an earlier visit, or by the links in it. */
  async function findByName(im: ImWebClient, groups: ImConversation[]): Promise<ImConversation | undefined> {
    const known = readTexts(groupKeys)
    const ownLink = normalizeDocumentLink(context?.link)
    for (const group of groups) {
      if (group.name !== groupName || known.includes(group.groupId!)) continue
      const loaded = await im.messages.load(group.conversationId).catch(() => undefined)
      // It may be the other record's.
      if (!loaded) continue
      const links = loaded.messages.flatMap((each) => parseDocumentLink(each)?.link ?? [])
      if (!links.length || links.includes(ownLink)) return group
    }
    return undefined
  }

  async function start(contacts: readonly ChatContact[]): Promise<void> {
    if (!client.value || creating.value || !contacts.length) return
    if (contacts.length === 1) return openPerson(contacts[0]!)
    const isCurrent = begin()
    const shown = existing.value
    creating.value = true
    try {
      await Promise.race([search, promiseTimeout(SEARCH_PATIENCE)])
      if (!isCurrent()) return
      // One that was found only now is seen before another is founded.
      if (existing.value !== shown) return void message.info(translate('chat.business.discussionFound'))
      const group = await createGroup(contacts, isCurrent)
      if (group && isCurrent()) target.value = existing.value = group
    } catch (error) {
      if (isCurrent() && !isHandled(error)) message.error(translate('chat.groupCreateFailed'))
    } finally {
      if (isCurrent()) creating.value = false
    }
  }

  async function createGroup(
    contacts: readonly ChatContact[],
    isCurrent: () => boolean,
  ): Promise<GroupConversation | undefined> {
    const im = client.value!
    const people = contacts.map((each) => ({ userId: each.userId, name: displayName(each) }))
    const answer = await found(im, people)
    if (!isCurrent()) return undefined
    const groupId = groupIdOf(answer)
    if (!groupId) throw new Error('Missing group identity')
    // An older group that is still being looked for must not take its place.
    beginSearch()
    if (groupKey) writeText(groupKey, groupId)
    if (groupName) {
      await im.groups.update({ groupId, name: groupName }).catch(() => {
        if (isCurrent()) message.info(translate('chat.business.groupNameFailed'))
      })
    }
    return {
      conversationId: `g_${groupId}`,
      conversationType: 2,
      targetId: groupId,
      groupId,
      name: groupName || String(answer.groupName || answer.name || translate('chat.group')),
    }
  }

  watch(client, () => {
    creating.value = false
    search = findExisting()
  })
  void openWanted()
  search = findExisting()

  return { target, existing, creating, start }
}

const displayName = (contact: ChatContact) => personName(contact, translate('components.user.unnamed'))
