/*
 * Lays the names and avatars of the employee directory over a client's conversations and contacts,
 * and adds direct chats that were opened but have no message yet. List requests and conversation
 * events both end in merge, which forgets the recents that the service lists by now, adds the
 * remaining ones and sorts the result. The last loaded directory, the pause after a failure and
 * the followers to tell are shared within one overlay. When the session changes during a wait,
 * requests are rejected and events dropped, but the answer to sendMessage is still passed on.
 */
import {
  compare,
  normalizeConversation,
  singleConversationId,
  type ImConversation,
  type ImWebClient,
} from 'ostrel'
import type { ChatContact } from '@/api/system/chat'
import type { RecentDirectChat } from '@/stores/businessChat'
import { newest } from '@/utils/newest'
import { peopleById, safeHttpUrl } from '../directory/people'
import { sessionChanged, wrapClient, type DirectoryContext } from './wrapClient'

/** Direct chats that were opened but never written in. */
export interface Recents {
  get: () => readonly RecentDirectChat[]
  remember: (userId: string) => void
  change: (userId: string, settings: Pick<RecentDirectChat, 'pinned' | 'muted'>) => void
  forget: (userIds: string[]) => void
  subscribe: (changed: () => void) => () => void
}

export interface DirectoryOverlay {
  client: ImWebClient
  /** Keeps a chat that the service doesn't know yet in the list. */
  opened: (conversationId: string) => Promise<void>
}

type People = ReadonlyMap<string, ChatContact>
type Fields = Record<string, unknown>

/** While the directory can't be had, not every message asks for it again. */
const DIRECTORY_PAUSE = 30_000

const AVATAR_FIELDS = ['avatar', 'avatarUrl', 'profileAvatar', 'userAvatar', 'targetAvatar', 'senderAvatar']

/** Gives single chats and contacts the names and avatars of the employee directory, and lists the recents. */
export function withDirectoryOverlay(
  client: ImWebClient,
  { getContacts, isCurrent, recents }: DirectoryContext & { recents: Recents },
): DirectoryOverlay {
  // Read once, so the overlay belongs to the user of that moment. Without a session it is empty,
  // and opened does nothing.
  const me = client.getSessionSnapshot()?.userId ?? ''
  const chatIdOf = (userId: string) => singleConversationId(me, userId)
  const list = (args?: Fields) => client.request<ImConversation[]>('conversations.list', args)
  const isListed = async (id: unknown, args?: Fields) =>
    (await list(args)).some(({ conversationId }) => conversationId === id)

  let people: People = new Map()
  let pausedUntil = 0

  // Never rejects: a failed load starts the pause and gives the people loaded last, at first an
  // empty map.
  async function loadPeople(): Promise<People> {
    if (performance.now() < pausedUntil) return people
    try {
      people = peopleById(await getContacts())
    } catch {
      pausedUntil = performance.now() + DIRECTORY_PAUSE
    }
    return people
  }

  const tellAgain = new Set<() => void>()

  /** A directory that is still on its way keeps no list waiting: stored names do until it is there. */
  function peopleByNow(): Promise<People> {
    let isLate = false
    const loading = loadPeople()
    // A directory that is there before the timer fires finds isLate still false and tells nobody.
    // A late one with at least one person makes the followers build their lists again.
    void loading.then(({ size }) => isLate && size && tellAgain.forEach((tell) => tell()))
    const now = new Promise<People>((resolve) =>
      setTimeout(() => {
        isLate = true
        resolve(people)
      }),
    )
    return Promise.race([loading, now])
  }

  // Looks at the session after the step, so a result that arrives too late is rejected instead of
  // returned.
  async function checked<T>(step: Promise<T>): Promise<T> {
    const result = await step
    if (!isCurrent()) throw sessionChanged()
    return result
  }

  /** Every message asks for the peers of all conversations. */
  const peerIds = new Map<string, string | undefined>()

  function peerOf(conversationId: string, people: People): ChatContact | undefined {
    if (!peerIds.has(conversationId)) {
      // The peer is the part that leads back to the same id: in si_1_2, with user 1 signed in,
      // that is 2. Finding none is remembered as well, which is why has is asked and not get.
      const userId = conversationId.split('_').find((part) => chatIdOf(part) === conversationId)
      peerIds.set(conversationId, userId)
    }
    return people.get(peerIds.get(conversationId) ?? '')
  }

  async function merge(listed: ImConversation[], people: People): Promise<ImConversation[]> {
    const ids = new Set(listed.map(({ conversationId }) => conversationId))
    const begun = recents.get().filter(({ userId }) => ids.has(chatIdOf(userId)))
    if (begun.length) recents.forget(begun.map(({ userId }) => userId))
    // Read again after forget, so that a chat the service lists by now isn't added twice. Recents
    // of people missing from the directory stay remembered but aren't shown.
    const waiting = recents.get().filter(({ userId }) => people.has(userId))
    // Among them are chats that were hidden and opened again.
    const stored = waiting.length ? await list({ includeHidden: true }) : []
    // A stored conversation overrides the remembered settings, and the opening time overrides its
    // activity, so a reopened chat sorts by when it was opened. Without a stored one, muted true
    // and no pinned give receiveMsgOpt 1 and isPinned 0.
    const opened = waiting.map(({ userId, openedAt, pinned, muted }) => {
      const conversationId = chatIdOf(userId)
      const settings = { isPinned: Number(pinned ?? false), receiveMsgOpt: Number(muted ?? false) }
      return {
        ...normalizeConversation({ conversationId, ...settings }),
        ...stored.find((each) => each.conversationId === conversationId),
        activityTime: String(openedAt),
      }
    })
    return [...listed, ...opened].map((each) => named(each, people)).sort(byPinAndActivity)
  }

  // Groups, and chats whose peer isn't in the directory, keep what the service stored.
  function named(conversation: ImConversation, people: People): ImConversation {
    const isGroup = conversation.groupId || conversation.conversationType === 2
    const peer = !isGroup && peerOf(conversation.conversationId, people)
    if (!peer) return conversation
    return { ...conversation, targetId: peer.userId, name: peer.name, avatar: avatarOf(peer) }
  }

  async function request(name: string, args: Fields = {}): Promise<unknown> {
    if (!isCurrent()) throw sessionChanged()
    // What is stored will be sent, even if the session ends right now.
    if (name === 'sendMessage') return client.request(name, args)
    if (name === 'conversations.hide' || name === 'conversations.delete') {
      const recent = recents.get().find(({ userId }) => chatIdOf(userId) === args.conversationId)
      // A recent that the service doesn't list is taken off the list here, by forgetting it.
      if (recent && !(await checked(isListed(args.conversationId)))) {
        // One that was hidden before still has its history.
        const hasHistory = await checked(isListed(args.conversationId, { includeHidden: true }))
        // Hiding needs no call, since a chat found only with includeHidden is hidden already.
        if (hasHistory && name === 'conversations.delete') await checked(client.request(name, args))
        recents.forget([recent.userId])
        return null
      }
    }
    if (name === 'conversations.list' || name === 'conversations.refresh') {
      // The answer to the refresh isn't used; the list is read afterwards and merged.
      if (name === 'conversations.refresh') await checked(client.request(name, args))
      const people = await checked(peopleByNow())
      return checked(merge(await checked(list()), people))
    }
    const answer = await checked(client.request(name, args))
    // Reached only if the service took the update, because a rejection ends the request one line
    // earlier.
    if (name === 'conversations.update') noteSettings(args)
    return name === 'contacts.refresh' ? withDirectoryFields(answer, await checked(loadPeople())) : answer
  }

  /** The service lists a chat, and with it these settings, only from its first message on. */
  function noteSettings({ conversationId, pinned, muted }: Fields) {
    const recent = recents.get().find(({ userId }) => chatIdOf(userId) === conversationId)
    if (!recent) return
    recents.change(recent.userId, {
      ...(typeof pinned === 'boolean' && { pinned }),
      ...(typeof muted === 'boolean' && { muted }),
    })
  }

  // Newer events outdate deliveries that are still waiting, so an older list can't overwrite a
  // later one.
  function follow(event: 'conversationsChanged' | 'contactsChanged', listener: (payload: unknown) => void) {
    const begin = newest()

    async function deliver(payload?: unknown[]): Promise<void> {
      const isNewest = begin()
      const counts = () => isNewest() && isCurrent()
      const people = await (event === 'contactsChanged' ? loadPeople() : peopleByNow())
      if (!counts()) return
      if (event === 'contactsChanged') return listener(withDirectoryFields(payload, people))
      // Followers told by the recents or by a late directory bring no payload, so the list is read
      // here.
      const listed = (payload as ImConversation[] | undefined) ?? (await list())
      const merged = await merge(listed, people)
      // Asked again because merge may have waited for the service.
      if (counts()) listener(merged)
    }

    const hear = (payload?: unknown[]) => void deliver(payload).catch(() => undefined)
    const stops = [client.on(event, hear)]
    if (event === 'conversationsChanged') {
      const tell = () => hear()
      tellAgain.add(tell)
      stops.push(recents.subscribe(tell), () => tellAgain.delete(tell))
    }
    return () => {
      // Outdates the deliveries under way, so that none reaches the listener after it has stopped.
      begin()
      for (const stop of stops) stop()
    }
  }

  return {
    client: wrapClient(client, {
      request,
      on: (event, listener) =>
        event === 'conversationsChanged' || event === 'contactsChanged'
          ? follow(event, listener)
          : client.on(event, listener),
    }),

    async opened(conversationId) {
      if (!me || !conversationId || !isCurrent()) return
      const peer = peerOf(conversationId, await loadPeople())
      // Hidden chats count as not listed, so opening one again remembers it too.
      if (peer && !(await isListed(conversationId)) && isCurrent()) recents.remember(peer.userId)
    },
  }
}

const avatars = new WeakMap<ChatContact, string | null>()

function avatarOf(person: ChatContact): string | null {
  // Worked out once per contact object. Null is a valid result, hence has.
  if (!avatars.has(person)) avatars.set(person, safeHttpUrl(person.avatar))
  return avatars.get(person)!
}

function byPinAndActivity(a: ImConversation, b: ImConversation): number {
  const activity = ({ activityTime, lastMessageTime }: ImConversation) =>
    activityTime ?? lastMessageTime ?? '0'
  // The swapped operands sort downwards: pinned 1 before 0, then activity 5 before 4.
  return b.isPinned - a.isPinned || compare(activity(b), activity(a))
}

function withDirectoryFields(contacts: unknown, people: People): unknown {
  if (!Array.isArray(contacts)) return contacts
  return contacts.map((contact: Fields) => {
    // The first of these ids that is neither null nor undefined decides, even if it matches
    // nobody.
    const person = people.get(
      String(contact.userId ?? contact.userUid ?? contact.friendUserUid ?? contact.id),
    )
    if (!person) return contact
    const avatar = avatarOf(person)
    const shown: Fields = { ...contact, remark: person.name, nickname: person.name }
    // A null avatar is written too, so no picture from the service remains in these fields.
    for (const field of AVATAR_FIELDS) shown[field] = avatar
    for (const field of ['contact', 'user']) {
      if (contact[field] && typeof contact[field] === 'object') shown[field] = { ...contact[field], avatar }
    }
    return shown
  })
}
