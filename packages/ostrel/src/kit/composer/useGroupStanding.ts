/*
 * Holds the open group's record and members, and derives from them who can be mentioned and why
 * writing is blocked. `load` fetches both together, `heed` repeats that on notices about standing,
 * and `reset` empties them first. A clock feeds `now`, so a mute runs out on screen without
 * another request. An empty `blockedReason` means that writing is allowed.
 */
import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import { newest } from '../../engine/newest'
import type { ImMessage } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import { parseObject } from '../presentation/content'
import { currentMemberRole, flagSet, memberUserId } from '../presentation/people'
import { muteRemainingText } from '../services/mute'
import type { Composer } from './composerContext'
import { mentionCandidates } from './mentionCandidates'

export type GroupStanding = ReturnType<typeof useGroupStanding>

const CLOCK_MS = 30_000
const ENDINGS: Record<string, string> = {
  left: '你已退出群聊',
  removed: '你已被移出群聊',
  dissolved: '本群已解散',
}
const UNAVAILABLE = '当前群聊暂不可发送消息'
/** Mutes, their ends and new roles. */
const STANDING_NOTICES = [7, 8, 9, 10, 12, 13, 14]

/** The group behind the composer, and whether it lets the user write. */
export function useGroupStanding(composer: Composer) {
  // Shallow refs notice replacement, not changes inside, so `load` and `reset` assign whole
  // values.
  const group = shallowRef<PlainObject>()
  const members = shallowRef<PlainObject[]>([])
  const now = ref(composer.client.value.now())
  const clock = setInterval(() => (now.value = composer.client.value.now()), CLOCK_MS)
  const begin = newest()

  /** Unknown until the group is loaded. */
  const candidates = computed(
    () => group.value && mentionCandidates(group.value, members.value, composer.userId(), composer.t),
  )
  // The first reason found wins: the group's end, then the user's own mute, then the mute of
  // everyone, which spares roles of 1 and above. A state without an entry in `ENDINGS` gets the
  // general text.
  const blockedReason = computed(() => {
    const state = composer.conversation().groupLifecycle?.state
    if (state && state !== 'active') return ENDINGS[state] ?? UNAVAILABLE
    const me = composer.userId()
    const own = members.value.find((member) => memberUserId(member) === me)
    const remaining = muteRemainingText(own, now.value)
    if (remaining) return `你已被禁言，剩余 ${remaining}`
    if (flagSet(group.value, 'allPersonProhibitMsg') && currentMemberRole(group.value, members.value, me) < 1)
      return '本群已开启全员禁言，管理员和群主可继续发言'
    return composer.enabled('showComposer') ? '' : UNAVAILABLE
  })

  onBeforeUnmount(() => clearInterval(clock))
  return { candidates, blockedReason, load, refresh, heed, reset }

  async function load() {
    const { groupId } = composer.conversation()
    // Without a group nothing is loaded, and `candidates` stays undefined.
    if (!groupId) return
    const isCurrent = composer.current()
    const isNewest = begin()
    const [record, list] = await Promise.all([
      composer.request<PlainObject>('groups.get', { groupId }),
      composer.request<PlainObject[]>('groups.members', { groupId }),
    ])
    // An overtaken answer is dropped if a group is already held. With none yet it is still used,
    // so the first load needn't wait for a later one.
    if (!isCurrent() || (!isNewest() && group.value)) return
    group.value = record
    members.value = Array.isArray(list) ? list : []
    // The last tick may be nearly 30 seconds old, so a mute that was just loaded is measured from
    // a fresh time.
    now.value = composer.client.value.now()
  }

  /** The service refuses a muted member all the same. */
  function refresh() {
    load().catch(() => {})
  }

  /** Nothing but this notice tells a member of their mute. */
  function heed({ conversationId, contentType, content }: ImMessage) {
    // The type may arrive as a number or a string, hence `Number`. Content without a type gives
    // NaN, which matches no notice.
    const concerns =
      conversationId === composer.conversation().conversationId &&
      contentType === 'ntf.system' &&
      STANDING_NOTICES.includes(Number(parseObject(content)?.type))
    if (concerns) refresh()
  }

  function reset() {
    // Cleared before the request, so the former group's members aren't offered while the new ones
    // load.
    group.value = undefined
    members.value = []
    refresh()
  }
}
