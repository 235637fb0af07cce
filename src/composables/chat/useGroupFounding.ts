/*
 * Creates a chat group for a set of members and, when the answer to that is lost, searches the
 * client's groups for one that wasn't there before and has exactly those members. After a lost
 * answer the ids from before the attempt are kept until a call succeeds, so a repeated attempt
 * looks first and creates second.
 */
import type { ImWebClient } from 'ostrel'
import { sendingSafely } from '@/composables/lostAnswers'

type GroupRecord = Record<string, unknown>

interface GroupMember {
  userId: string
  name: string
}

/** The service may have done what was asked all the same. */
const LOST_ANSWERS = ['network_unavailable', 'request_cancelled', 'session_changed', 'http_502', 'http_504']

export const groupIdOf = ({ groupId, id }: GroupRecord) => String(groupId ?? id ?? '')

/** Founds a group. One whose answer was lost is looked for, and founded again only after a yes. */
export function useGroupFounding() {
  const { send, forget } = sendingSafely()
  /** The groups before an attempt that was left without an answer. */
  let earlier: Set<string> | undefined

  return async (client: ImWebClient, members: readonly GroupMember[]): Promise<GroupRecord> => {
    const memberUserIds = members.map(({ userId }) => userId)
    // Has to be read before create() runs, as a group listed here no longer counts as new. A retry
    // keeps the older ids: a fresh list could already hold the group whose answer was lost.
    const known = earlier ?? (await knownGroups(client))
    const lookForIt = () => newGroup(client, known, memberUserIds).catch(() => undefined)

    async function create() {
      const memberNicknames = Object.fromEntries(members.map(({ userId, name }) => [userId, name]))
      try {
        return ((await client.groups.create({ memberUserIds, memberNicknames })) ?? {}) as GroupRecord
      } catch (error) {
        if (!LOST_ANSWERS.includes((error as { code?: string }).code ?? '')) throw error
        earlier = known
        const group = await lookForIt()
        if (!group) throw Object.assign(error as Error, { isOutcomeUnknown: true, handled: true })
        return group
      }
    }

    const group = (earlier && (await lookForIt())) ?? (await send(create, memberUserIds))
    earlier = undefined
    forget()
    return group
  }
}

async function knownGroups(client: ImWebClient): Promise<Set<string>> {
  return new Set((await client.groups.refresh()).map(groupIdOf))
}

async function newGroup(
  client: ImWebClient,
  known: ReadonlySet<string>,
  memberUserIds: readonly string[],
): Promise<GroupRecord | undefined> {
  const wanted = new Set([...memberUserIds, client.getSessionSnapshot()?.userId])
  for (const group of await client.groups.refresh()) {
    const groupId = groupIdOf(group)
    if (known.has(groupId)) continue
    const members = new Set((await client.groups.members({ groupId })).map(({ userId }) => String(userId)))
    // Equal sizes plus containment mean equal sets: for a, b and the signed-in user, a group of
    // just a and b fails with 2 against 3.
    if (members.size === wanted.size && [...members].every((id) => wanted.has(id))) return group
  }
  return undefined
}
