/*
 * Keeps the record and members of one group, derives the user's role and nickname from them, and
 * offers the calls that change the group. A change passes from run through the permission check
 * and the busy lock to ask; load then reads the group again, and the derived values follow. Two
 * separate tests decide whether an answer still counts, one for loads and one for the user's
 * standing, and dropAnswers outdates both.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { newest } from '../../engine/newest'
import type { ImConversation } from '../../engine/recordTypes'
import { listOf, plainObject, type PlainObject } from '../../engine/values'
import { contactDisplayName, contactUserId, currentMemberRole, groupPermission } from '../presentation/people'
import type { Kit } from '../services/context'
import { GROUP_ACTIONS, readGroup, type GroupAction } from './groupRecords'

export type Group = ReturnType<typeof useGroup>

/** One group as the server tells it, what the user may do in it, and the way to do it. */
export function useGroup(kit: Kit, conversation: () => ImConversation, onEnded: (how: string) => void) {
  // Read once, so another group needs a new call, whereas the lifecycle in allowed is read afresh
  // at each check.
  const groupId = conversation().groupId ?? ''
  const me = kit.userId()
  const record = shallowRef<PlainObject>({})
  const members = shallowRef<PlainObject[]>([])
  const status = ref<'loading' | 'loaded' | 'failed'>('loading')
  const busy = ref(false)
  const profile = computed(() => readGroup(record.value))
  const role = computed(() => currentMemberRole(record.value, members.value, me))
  const myNickname = computed(() =>
    String(members.value.find((member) => contactUserId(member) === me)?.nicknameInGroup ?? ''),
  )
  const administrators = computed(() => members.value.filter((member) => roleOf(member) === 1))
  const beginLoad = newest()
  const beginStanding = newest()
  let isStanding = beginStanding()

  onScopeDispose(dropAnswers)

  return {
    groupId,
    me,
    record,
    members,
    status,
    busy,
    profile,
    role,
    myNickname,
    administrators,
    roleOf,
    allowed,
    load,
    ask,
    whileBusy,
    run,
    stillCurrent,
    dropAnswers,
  }

  // The record decides who the owner is, whatever the member entry says, so the owner isn't
  // counted among the administrators. A missing role becomes -1 and can't pass for role 0.
  function roleOf(member: PlainObject): number {
    return contactUserId(member) === profile.value.ownerId ? 2 : Number(member.memberRole ?? -1)
  }

  // A conversation that carries no lifecycle state counts as active.
  function allowed(action: GroupAction, member?: PlainObject): boolean {
    return (
      kit.enabled(GROUP_ACTIONS[action].feature) &&
      (conversation().groupLifecycle?.state ?? 'active') === 'active' &&
      groupPermission(action, role.value, me, member)
    )
  }

  function ask<T = unknown>(name: string, args?: PlainObject): Promise<T> {
    return kit.request<T>(name, { groupId, ...args })
  }

  /** Tells whether it has read the group. */
  async function load(): Promise<boolean> {
    const isCurrent = beginLoad()
    try {
      // Waiting for both answers means that a failure of either leaves the members and the record
      // as they were.
      const [list, group] = await Promise.all([ask('groups.members'), ask('groups.get')])
      if (!isCurrent()) return false
      members.value = listOf(list).map(plainObject)
      record.value = plainObject(group)
      status.value = 'loaded'
      return true
    } catch (failure) {
      if (!isCurrent()) return false
      // Once loaded, a failed reload keeps the old data on view and is told by the toast alone.
      if (status.value === 'loading') status.value = 'failed'
      kit.toastError(failure)
      return false
    }
  }

  /** Lets one change run at a time, and tells its failure. */
  async function whileBusy(work: (isCurrent: () => boolean) => Promise<unknown>): Promise<boolean> {
    // A second change is refused, not queued. The lock also spans the reload that run does after
    // its request.
    if (busy.value) return false
    const isCurrent = stillCurrent()
    busy.value = true
    try {
      await work(isCurrent)
      return true
    } catch (failure) {
      if (isCurrent()) kit.toastError(failure)
      return false
    } finally {
      busy.value = false
    }
  }

  // Gives true once the server has accepted the change, even if the load after it fails.
  async function run(action: GroupAction, name: string, args?: PlainObject, member?: PlainObject) {
    if (!allowed(action, member)) return false
    return whileBusy(async (isCurrent) => {
      await ask(name, args)
      if (!isCurrent()) return
      // After leaving or disbanding, the group isn't read again.
      if (action === 'leave' || action === 'disband') return onEnded(action)
      const isRead = await load()
      if (!isCurrent()) return
      // What the panel knows is from before the change.
      if (!isRead) status.value = 'failed'
      kit.toast(GROUP_ACTIONS[action].done)
    })
  }

  /** The test holds until the panel closes or the user's standing in the group changes. */
  function stillCurrent(): () => boolean {
    // Hands out the shared test instead of beginning a new one, so callers don't outdate each
    // other.
    return isStanding
  }

  function dropAnswers() {
    // Begins a load that asks for nothing, just to outdate the one under way.
    beginLoad()
    isStanding = beginStanding()
  }
}

/** How requests name people. */
export function memberArguments(people: PlainObject[]) {
  return {
    memberUserIds: people.map(contactUserId),
    memberNicknames: Object.fromEntries(people.map((one) => [contactUserId(one), contactDisplayName(one)])),
  }
}
