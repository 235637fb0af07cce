/*
 * Reads contact and group records whose fields go by several names, and turns them into what the
 * contact pages need: star state, texts, search matches, letter sections, and conversations to
 * open. The functions keep no state and leave their arguments unchanged, so a changed person is a
 * new object that the caller must store.
 */
import { singleConversationId } from '../../engine/config'
import type { ImSignalFrame } from '../../engine/frames'
import type { ImConversation } from '../../engine/recordTypes'
import { collate, textOf, type PlainObject } from '../../engine/values'
import { readGroup } from '../groups/groupRecords'
import { avatarUrlOf, contactDisplayName, contactUserId, flagSet } from '../presentation/people'
import { normalizeKitConversation } from '../presentation/conversations'
import { signalRoute } from '../presentation/signals'

const STAR_FLAGS = ['isStar', 'isStarred', 'starred', 'isMarkStar']
/**
 * Contact and friend routes match by prefix, whatever follows. Legacy routes must match to the
 * end: `evt.legacy.10` passes, `evt.legacy.100` doesn't.
 */
const DIRECTORY_ROUTE = /^(?:(?:evt|ntf)\.(?:contact|friend)\.|evt\.legacy\.(?:[789]|1[012]|100[12])$)/

export const isDirectorySignal = (signal: ImSignalFrame) => DIRECTORY_ROUTE.test(signalRoute(signal))

export const isStarred = (person: PlainObject) => STAR_FLAGS.some((flag) => flagSet(person, flag))

export function withStar(person: PlainObject, starred: boolean): PlainObject {
  // All the aliases go before the two new fields are set, because `isStarred` is content with one
  // of them: a leftover `isMarkStar` could keep an unstarred person starred.
  const others = Object.entries(person).filter(([key]) => !STAR_FLAGS.includes(key))
  return { ...Object.fromEntries(others), isStar: starred ? 1 : 0, isStarred: starred }
}

export const descriptionOf = (person: PlainObject) =>
  textOf(person.moreDesc ?? person.desc ?? person.description)

export function contactAvatar(person: PlainObject): string {
  const url = avatarUrlOf(person)
  // Relative paths and other schemes, such as `data:`, give an empty string.
  return /^https?:/.test(url) ? url : ''
}

export function matchesSearch(name: string, id: string, search: string): boolean {
  // A blank search trims to the empty string, which every string includes, so it matches
  // everybody.
  return `${name} ${id}`.toLocaleLowerCase().includes(search.trim().toLocaleLowerCase())
}

export interface LetterSection {
  letter: string
  friends: PlainObject[]
  /** How many rows the sections before it hold. */
  start: number
}

export function letterSections(friends: PlainObject[]): LetterSection[] {
  const byLetter = new Map<string, PlainObject[]>()
  for (const friend of friends) {
    const first = textOf(friend.indexLetter || friend.firstLetter).charAt(0)
    // Digits, Chinese characters and a missing letter all land under '#', while 'b' and 'B' share
    // one section.
    const letter = /[a-z]/i.test(first) ? first.toUpperCase() : '#'
    // `push` returns the new length, which is at least 1, so the right side runs only for a letter
    // without a list.
    if (!byLetter.get(letter)?.push(friend)) byLetter.set(letter, [friend])
  }
  // Runs along while the sorted sections are mapped, so the sort, which puts '#' last, must come
  // first. Sections of 3, 2 and 4 friends start at 0, 3 and 5.
  let end = 0
  return [...byLetter]
    .sort(([a], [b]) => Number(a === '#') - Number(b === '#') || collate(a, b))
    .map(([letter, members]) => {
      const start = end
      end += members.length
      return { letter, friends: members, start }
    })
}

export function friendConversation(me: string, friend: PlainObject): ImConversation {
  const targetId = contactUserId(friend)
  return normalizeKitConversation({
    conversationId: singleConversationId(me, targetId),
    targetId,
    name: contactDisplayName(friend),
    avatar: contactAvatar(friend),
  })
}

export function groupConversation(group: PlainObject, stored: ImConversation[]): ImConversation {
  const { id, name, avatar } = readGroup(group)
  const fields = { conversationId: `g_${id}`, conversationType: 2, targetId: id, groupId: id, name, avatar }
  // A stored conversation is returned as it is; the fields built from the group count only when
  // none has its id.
  return stored.find(({ groupId }) => groupId === id) ?? normalizeKitConversation(fields)
}
