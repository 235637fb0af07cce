// Groups: membership, roles, applications and the lifecycle events that tell a user where it stands.
import { randomBytes } from 'node:crypto'
import { announce, newConversation, signal, userOf, viewOf } from './conversations.ts'
import { nextId } from './ids.ts'
import {
  type Chat,
  ChatError,
  type Group,
  type GroupApplication,
  type GroupSwitch,
  type JsonObject,
  type Lifecycle,
  type LifecycleState,
  type Member,
} from './types.ts'

const MAX_ADMINISTRATORS = 10
/**
 * Later than any current time, so a member with this `muteUntil` counts as muted without end.
 * listMembers reports it to clients as -1.
 */
const FOREVER = Number.MAX_SAFE_INTEGER

/** What a system notice in a group tells. */
const Notice = {
  CREATED: 0,
  RENAMED: 1,
  AVATAR: 2,
  JOINED: 4,
  LEFT: 5,
  REMOVED: 6,
  MUTED: 7,
  UNMUTED: 8,
  ALL_MUTED: 9,
  ALL_UNMUTED: 10,
  OWNER: 12,
  ADMINISTRATOR: 13,
  NO_ADMINISTRATOR: 14,
} as const

export interface MemberInput {
  userId: string
  nicknameInGroup?: string
}

/**
 * setSwitches copies these keys and no others from a request body.
 */
const SWITCHES: GroupSwitch[] = [
  'groupingVerification',
  'privacyGroups',
  'allowPrivateChat',
  'allPersonProhibitMsg',
]

/**
 * A disbanded group stays in the map without members, so an empty member list is what marks it as
 * gone.
 */
function groupById(chat: Chat, groupId: unknown): Group {
  const group = chat.state.groups.get(String(groupId))
  if (!group?.members.size) throw new ChatError('群聊不存在或已解散', 404)
  return group
}

/**
 * The gate for whatever a member does in a group. `role` is the least role required: 0 for any
 * member, 1 for administrators and the owner, 2 for the owner alone. The objects returned are the
 * stored ones, so changing them changes the group.
 */
function membership(
  chat: Chat,
  userId: string,
  groupId: unknown,
  role = 0,
): { group: Group; member: Member } {
  const group = groupById(chat, groupId)
  const member = group.members.get(userId)
  if (!member) throw new ChatError('你已不是群成员', 403)
  if (member.role < role)
    throw new ChatError(role === 2 ? '只有群主可以操作' : '只有群主和管理员可以操作', 403)
  return { group, member }
}

/**
 * Holds for every group made by createGroup, which stores both under matching ids.
 */
const conversationOfGroup = (chat: Chat, group: Group) => chat.state.conversations.get(`g_${group.id}`)!

/**
 * Posts a notice that is stored as a message and delivered to those who are members at that
 * moment. Callers therefore change the member list first: newcomers get the notice of their
 * joining, and removed people don't get that of their removal.
 */
function notify(
  chat: Chat,
  group: Group,
  operatorId: string,
  type: number,
  targets: string[] = [],
  value = '',
) {
  announce(chat, group, operatorId, {
    type,
    groupId: group.id,
    oprUserUid: operatorId,
    oprUserNickname: group.members.get(operatorId)?.nickname || userOf(chat, operatorId).nickname,
    targetMembers: targets.map((userId) => ({ userId, nickname: userOf(chat, userId).nickname })),
    ...(value && { value }),
  })
}

/**
 * Reaches members whose role is at least `role`; 1 limits it to administrators and the owner.
 * Nothing is stored.
 */
function signalMembers(chat: Chat, group: Group, route: string, role = 0): void {
  for (const member of group.members.values()) {
    if (member.role >= role) signal(chat, member.userId, route, { groupId: group.id })
  }
}

function changeStanding(
  chat: Chat,
  userId: string,
  group: Group,
  state: LifecycleState,
  operatorId: string,
): Lifecycle {
  const user = userOf(chat, userId)
  // The counter belongs to the user and spans all their groups, so lifecyclesAfter can use it as a
  // cursor. A user at version 4 gets 5 for the next change in whichever group.
  user.lifecycleVersion += 1
  const lifecycle: Lifecycle = {
    version: user.lifecycleVersion,
    eventId: nextId(chat.state),
    groupId: group.id,
    eventType: `GROUP_${state.toUpperCase()}`,
    state,
    visibility: 'visible',
    occurredAt: chat.now(),
    operatorId,
    operatorNickname: userOf(chat, operatorId).nickname,
    groupName: group.name,
    groupAvatar: group.avatar,
    targetMembers: [{ userId, nickname: user.nickname }],
  }
  // One event is kept per group, and the newer replaces the older. The signal carries just the
  // group id, so the client has to fetch the event itself.
  user.lifecycles.set(group.id, lifecycle)
  signal(chat, userId, 'ntf.system', { route: 'ntf.group.lifecycle', groupId: group.id })
  return lifecycle
}

/**
 * Returns the ids that were really added, so callers can skip the notice when everybody was a
 * member already. It posts nothing itself.
 */
function addMembers(chat: Chat, group: Group, members: MemberInput[]): string[] {
  const conversation = conversationOfGroup(chat, group)
  const added = members.filter(({ userId }) => !group.members.has(userId))
  for (const { userId, nicknameInGroup = '' } of added) {
    // Called for its 404 alone, which keeps unknown ids out of the member list.
    userOf(chat, userId)
    group.members.set(userId, { userId, nickname: nicknameInGroup, role: 0, muteUntil: 0 })
    // Newcomers begin with the notice of their joining.
    const view = viewOf(conversation, userId)
    // Has to happen before notify. With 20 messages both marks become 20, and the notice, number
    // 21, is the first thing the newcomer sees. The same applies to someone who comes back: the
    // earlier history stays out of sight.
    view.minSeq = view.readSeq = conversation.messages.length
  }
  return added.map(({ userId }) => userId)
}

function welcome(chat: Chat, group: Group, userIds: string[], operatorId: string): void {
  for (const userId of userIds) {
    // Only people who had left, been removed or seen the group dissolved need a new standing.
    // Someone without any recorded event counts as active, so a first joining creates none.
    if ((userOf(chat, userId).lifecycles.get(group.id)?.state ?? 'active') !== 'active') {
      changeStanding(chat, userId, group, 'active', operatorId)
    }
    signal(chat, userId, 'evt.group.invited', { groupId: group.id })
  }
}

/**
 * Entries without a user id are dropped, and if none remain the request fails. Ids become strings
 * because the member map is keyed by strings; a number would find nobody.
 */
function memberInputs(list: unknown): MemberInput[] {
  const members = Array.isArray(list) ? (list as MemberInput[]).filter((entry) => entry?.userId) : []
  if (!members.length) throw new ChatError('请选择成员', 400)
  return members.map((entry) => ({ ...entry, userId: String(entry.userId) }))
}

export function createGroup(chat: Chat, ownerId: string, list: unknown, name?: string): Group {
  // The owner is taken out of the list because the group starts with them in it. A list naming the
  // owner alone passes and makes a group of one.
  const invited = memberInputs(list).filter((member) => member.userId !== ownerId)
  // Looking up every nickname also makes an unknown id fail here, before the group is stored.
  const names = [ownerId, ...invited.map((member) => member.userId)].map((id) => userOf(chat, id).nickname)
  const id = nextId(chat.state)
  const group: Group = {
    id,
    name: name ?? names.slice(0, 4).join('、').slice(0, 20),
    avatar: '',
    notice: '',
    introduction: '',
    switches: { groupingVerification: 0, privacyGroups: 0, allowPrivateChat: 1, allPersonProhibitMsg: 0 },
    members: new Map([[ownerId, { userId: ownerId, nickname: '', role: 2, muteUntil: 0 }]]),
    applications: [],
    inviteToken: `vgi1.${randomBytes(24).toString('base64url')}`,
  }
  // The order matters from here on: addMembers and notify look up the conversation, and the notice
  // reaches only those who have been added before it.
  chat.state.groups.set(id, group)
  newConversation(chat.state, `g_${id}`, [], id)
  const added = addMembers(chat, group, invited)
  notify(chat, group, ownerId, Notice.CREATED, added)
  welcome(chat, group, added, ownerId)
  return group
}

/**
 * Fails for people who aren't members, so the record, including the caller's own role and
 * nickname, goes to members alone.
 */
export function groupRecord(chat: Chat, userId: string, groupId: unknown): JsonObject {
  const { group, member } = membership(chat, userId, groupId)
  return {
    groupId: group.id,
    groupName: group.name,
    groupAvatar: group.avatar,
    avatar: group.avatar,
    groupNotice: group.notice,
    groupIntroduction: group.introduction,
    groupOwnerUserUid: [...group.members.values()].find(({ role }) => role === 2)?.userId,
    memberCount: group.members.size,
    memberRole: member.role,
    nicknameInGroup: member.nickname,
    ...group.switches,
  }
}

export function listGroups(chat: Chat, userId: string): JsonObject[] {
  return [...chat.state.groups.values()]
    .filter((group) => group.members.has(userId))
    .map((group) => groupRecord(chat, userId, group.id))
}

export function listMembers(chat: Chat, userId: string, groupId: unknown): JsonObject[] {
  const { group } = membership(chat, userId, groupId)
  return [...group.members.values()].map((member) => {
    const { username, nickname, avatar } = userOf(chat, member.userId)
    // A mute that has run out is reported as 0, although its old end time is still stored.
    const muted = member.muteUntil > chat.now()
    return {
      userId: member.userId,
      username,
      nickname,
      avatar,
      nicknameInGroup: member.nickname,
      memberRole: member.role,
      muted,
      muteUntil: !muted ? 0 : member.muteUntil === FOREVER ? -1 : member.muteUntil,
    }
  })
}

export function invite(chat: Chat, userId: string, groupId: unknown, list: unknown, reason: string): void {
  const { group, member } = membership(chat, userId, groupId)
  const members = memberInputs(list).filter((entry) => !group.members.has(entry.userId))
  // With verification on, an ordinary member's invitation becomes one application per person and
  // nobody joins yet. Administrators and the owner add people directly.
  if (group.switches.groupingVerification && member.role === 0) {
    if (!reason) throw new ChatError('请填写邀请理由', 400)
    for (const entry of members) addApplication(chat, group, entry.userId, userId, reason)
    return
  }
  const added = addMembers(chat, group, members)
  // If everyone invited is already a member, there is neither a notice nor a signal.
  if (!added.length) return
  notify(chat, group, userId, Notice.JOINED, added)
  welcome(chat, group, added, userId)
}

/** For a new colleague. */
export function joinCompanyGroup(chat: Chat, userId: string): void {
  const group = chat.state.groups.get(chat.state.companyGroupId ?? '')
  const owner = [...(group?.members.values() ?? [])].find(({ role }) => role === 2)
  // Inviting in the owner's name avoids the verification that an ordinary member would trigger.
  // When no group or no owner is found, nothing happens.
  if (group && owner) invite(chat, owner.userId, group.id, [{ userId }], '')
}

function addApplication(
  chat: Chat,
  group: Group,
  userId: string,
  inviterId: string,
  reason: string,
  nickname = '',
) {
  // Replaces a pending application of the same person, so each has at most one waiting. Decided
  // ones stay as history.
  group.applications = group.applications.filter((entry) => entry.userId !== userId || entry.status !== 0)
  // Newest first, which is the order listApplications shows. An empty `inviterId` marks someone
  // who applied on their own.
  group.applications.unshift({
    id: nextId(chat.state),
    userId: userOf(chat, userId).id,
    nickname,
    inviterId,
    reason,
    status: 0,
    createTime: chat.now(),
  })
  signalMembers(chat, group, 'evt.group.application.changed', 1)
}

export function discoverGroup(chat: Chat, userId: string, query: string): JsonObject | null {
  // The invite token finds any group, the plain id only one that isn't private.
  const group = [...chat.state.groups.values()].find(
    ({ id, inviteToken, switches }) => inviteToken === query || (id === query && !switches.privacyGroups),
  )
  // Disbanded groups are still in the map, hence the check for members. The result carries the
  // invite token, which applyToJoin demands.
  if (!group?.members.size) return null
  return {
    groupId: group.id,
    groupName: group.name,
    avatar: group.avatar,
    memberCount: group.members.size,
    isInGroup: group.members.has(userId) ? 1 : 0,
    groupingVerification: group.switches.groupingVerification,
    inviteCapability: group.inviteToken,
  }
}

/**
 * Any member may fetch the token, not just administrators.
 */
export function inviteCapability(chat: Chat, userId: string, groupId: unknown): JsonObject {
  const { group } = membership(chat, userId, groupId)
  return { groupId: group.id, inviteCapability: group.inviteToken }
}

export function applyToJoin(chat: Chat, userId: string, body: JsonObject): void {
  const group = groupById(chat, body.groupId)
  // Knowing the group's id isn't enough to apply; the token comes from discoverGroup or from a
  // member.
  if (body.inviteCapability !== group.inviteToken) throw new ChatError('邀请已失效', 403)
  // Applying as a member succeeds silently, so a repeated request does no harm.
  if (group.members.has(userId)) return
  const nickname = String(body.userNickname ?? '')
  if (group.switches.groupingVerification) {
    addApplication(chat, group, userId, '', String(body.applyReason ?? ''), nickname)
    return
  }
  const added = addMembers(chat, group, [{ userId }])
  // No targets are named, since the person joining is the operator of the notice.
  notify(chat, group, userId, Notice.JOINED)
  welcome(chat, group, added, userId)
}

export function listApplications(chat: Chat, userId: string, groupId: unknown): JsonObject[] {
  const { group } = membership(chat, userId, groupId, 1)
  return group.applications.map((application) => ({
    id: application.id,
    groupId: group.id,
    applicantUid: application.userId,
    applicantUserNickname: application.nickname || userOf(chat, application.userId).nickname,
    applicantUserAvatar: userOf(chat, application.userId).avatar,
    inviteUserNickname: application.inviterId ? userOf(chat, application.inviterId).nickname : '',
    applyReason: application.reason,
    applyStatus: application.status,
    createTime: application.createTime,
  }))
}

export function decideApplication(chat: Chat, userId: string, body: JsonObject, approve: boolean): void {
  const { group } = membership(chat, userId, body.groupId, 1)
  // Matches pending applications only, so when two administrators decide, the second gets the 409.
  const application: GroupApplication | undefined = group.applications.find(
    (entry) => entry.userId === String(body.userId) && entry.status === 0,
  )
  if (!application) throw new ChatError('申请已处理', 409)
  // The application stays in the list with its outcome: 1 for approved, 2 for refused.
  application.status = approve ? 1 : 2
  if (approve) {
    // The applicant may have joined some other way in the meantime. Then nobody is added and no
    // notice appears, but the application is still settled. The notice names the inviter as
    // operator if there was one.
    const added = addMembers(chat, group, [{ userId: application.userId }])
    if (added.length) notify(chat, group, application.inviterId || userId, Notice.JOINED, added)
    welcome(chat, group, added, userId)
  }
  signalMembers(chat, group, 'evt.group.application.changed', 1)
}

export function removeMembers(chat: Chat, userId: string, groupId: unknown, list: unknown): void {
  const { group, member } = membership(chat, userId, groupId, 1)
  // People who aren't members are ignored, which also makes the role lookup below certain to find
  // someone.
  const targets = memberInputs(list).filter((entry) => group.members.has(entry.userId))
  // The caller must outrank every target: an administrator can't remove another administrator or
  // the owner. One forbidden target refuses the whole list, before anybody is removed.
  if (
    targets.some((entry) => entry.userId === userId || group.members.get(entry.userId)!.role >= member.role)
  ) {
    throw new ChatError('没有权限移出该成员', 403)
  }
  // Done before the notice, so it goes to the remaining members. Each removed person learns of it
  // through changeStanding instead.
  for (const entry of targets) group.members.delete(entry.userId)
  const removed = targets.map((entry) => entry.userId)
  if (removed.length) notify(chat, group, userId, Notice.REMOVED, removed)
  for (const removedId of removed) changeStanding(chat, removedId, group, 'removed', userId)
}

export function leaveGroup(chat: Chat, userId: string, groupId: unknown): Lifecycle {
  const { group, member } = membership(chat, userId, groupId)
  // Keeps a group from being left without an owner, who has to transfer the role or disband the
  // group.
  if (member.role === 2) throw new ChatError('群主需先转让群主身份', 403)
  group.members.delete(userId)
  notify(chat, group, userId, Notice.LEFT)
  return changeStanding(chat, userId, group, 'left', userId)
}

export function disbandGroup(chat: Chat, userId: string, groupId: unknown): Lifecycle {
  const { group } = membership(chat, userId, groupId, 2)
  // The ids are copied before the list is emptied, because everyone still has to be told. No
  // notice is posted, as there would be no members to receive it.
  const members = [...group.members.keys()]
  group.members.clear()
  const lifecycles = members.map((memberId) => changeStanding(chat, memberId, group, 'dissolved', userId))
  // The owner was among the members, as membership has confirmed, so the index is valid.
  return lifecycles[members.indexOf(userId)]!
}

export function setAdministrators(
  chat: Chat,
  userId: string,
  groupId: unknown,
  list: unknown,
  enabled: boolean,
): void {
  const { group } = membership(chat, userId, groupId, 2)
  // Keeps only members whose role would really change: ordinary ones when appointing,
  // administrators when dismissing. The owner, with role 2, falls out either way.
  const targets = memberInputs(list)
    .map((entry) => group.members.get(entry.userId))
    .filter((member) => member && member.role === (enabled ? 0 : 1)) as Member[]
  const administrators = [...group.members.values()].filter((member) => member.role === 1).length
  // Eight administrators and three new ones make 11, so all three are refused. Dismissing isn't
  // limited.
  if (enabled && administrators + targets.length > MAX_ADMINISTRATORS) {
    throw new ChatError(`最多设置 ${MAX_ADMINISTRATORS} 位管理员`, 400)
  }
  for (const member of targets) member.role = enabled ? 1 : 0
  const type = enabled ? Notice.ADMINISTRATOR : Notice.NO_ADMINISTRATOR
  if (targets.length)
    notify(
      chat,
      group,
      userId,
      type,
      targets.map((member) => member.userId),
    )
}

export function muteMembers(chat: Chat, userId: string, body: JsonObject): void {
  const { group } = membership(chat, userId, body.groupId, 1)
  // Administrators and the owner can't be muted and are dropped from the list; if nobody is left,
  // the request fails.
  const targets = memberInputs(body.memberListBos)
    .map((entry) => group.members.get(entry.userId))
    .filter((member) => member?.role === 0) as Member[]
  if (!targets.length) throw new ChatError('只能禁言普通成员', 403)
  const muted = Number(body.type) === 1
  for (const member of targets) {
    // The duration is in minutes: 10 sets the end 600,000 ms from now. No timer is needed, as
    // assertMaySpeak compares this time with the clock on each message.
    member.muteUntil = muted ? chat.now() + Number(body.duration) * 60_000 : 0
  }
  notify(
    chat,
    group,
    userId,
    muted ? Notice.MUTED : Notice.UNMUTED,
    targets.map((member) => member.userId),
  )
}

export function transferOwnership(chat: Chat, userId: string, groupId: unknown, target: unknown): void {
  const { group, member } = membership(chat, userId, groupId, 2)
  const successor = group.members.get(String((target as MemberInput | undefined)?.userId))
  if (!successor || successor === member) throw new ChatError('请选择其他群成员', 400)
  // The former owner becomes an ordinary member, not an administrator. Both roles change together,
  // so the group keeps exactly one owner.
  member.role = 0
  successor.role = 2
  // assertMaySpeak checks `muteUntil` whatever the role, so a mute left over from before would
  // silence the new owner.
  successor.muteUntil = 0
  notify(chat, group, userId, Notice.OWNER, [successor.userId])
}

export function setSwitches(chat: Chat, userId: string, body: JsonObject): void {
  const { group } = membership(chat, userId, body.groupId, 1)
  const wasMuted = group.switches.allPersonProhibitMsg
  for (const key of SWITCHES) {
    // Switches missing from the body keep their value; anything that isn't 1 turns a switch off.
    if (body[key] !== undefined) group.switches[key] = Number(body[key]) === 1 ? 1 : 0
  }
  const isMuted = group.switches.allPersonProhibitMsg
  // Muting everybody or lifting it is posted as a notice in the history. Other changes just send a
  // signal, and so does a request that sets the mute to what it already was.
  if (isMuted !== wasMuted) notify(chat, group, userId, isMuted ? Notice.ALL_MUTED : Notice.ALL_UNMUTED)
  else signalMembers(chat, group, 'evt.group.mention')
}

export function modifyGroup(chat: Chat, userId: string, body: JsonObject): void {
  const { group } = membership(chat, userId, body.groupId, 1)
  // A missing or null field stays as it is, while an empty string clears the notice.
  if (body.groupNotice != null) group.notice = String(body.groupNotice)
  if (body.groupIntroduction != null) group.introduction = String(body.groupIntroduction)
  const name = String(body.groupName ?? '').trim()
  // An empty or unchanged name is skipped, so a client may send the whole form back without
  // causing a notice.
  if (name && name !== group.name) {
    group.name = name
    notify(chat, group, userId, Notice.RENAMED, [], name)
    signalMembers(chat, group, 'evt.group.name.changed')
  }
  if (body.avatar != null && body.avatar !== group.avatar) {
    group.avatar = String(body.avatar)
    notify(chat, group, userId, Notice.AVATAR)
    signalMembers(chat, group, 'evt.group.avatar.changed')
  }
}

export function modifyNickname(chat: Chat, userId: string, body: JsonObject): void {
  // Changes the caller's own nickname in this group. An empty one brings back the account's
  // nickname wherever names are shown with a fallback.
  membership(chat, userId, body.groupId).member.nickname = String(body.nickname ?? '').trim()
}

export function lifecyclesAfter(chat: Chat, userId: string, version: number, limit: number): JsonObject {
  // Sorted by version, so the client can pass the last one it received as its next cursor. After
  // version 3 with a limit of 1, events 5 and 9 give the item 5 and `hasMore` true.
  const found = [...userOf(chat, userId).lifecycles.values()]
    .filter((lifecycle) => lifecycle.version > version)
    .sort((a, b) => a.version - b.version)
  return { items: found.slice(0, limit), hasMore: found.length > limit }
}

/** The user puts an ended group out of sight: the same event again, with another visibility. */
export function handleLifecycle(chat: Chat, userId: string, body: JsonObject): Lifecycle {
  const user = userOf(chat, userId)
  const lifecycle = user.lifecycles.get(String(body.groupId))
  // The event id must be the current one, so a late request about an earlier ending can't hide a
  // newer event. A group the user is active in can't be put away.
  if (!lifecycle || lifecycle.eventId !== String(body.eventId) || lifecycle.state === 'active') {
    throw new ChatError('群生命周期事件不存在', 404)
  }
  // The new version lifts the event above the cursors of the user's other devices, so
  // lifecyclesAfter hands it to them again. The event id stays the same.
  user.lifecycleVersion += 1
  lifecycle.version = user.lifecycleVersion
  lifecycle.visibility = body.action === 'delete' ? 'deleted' : 'hidden'
  return lifecycle
}
