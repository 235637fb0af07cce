// Friends, friend requests, the blacklist and people's profiles.
import { createHmac } from 'node:crypto'
import { post, signal, userOf } from './conversations.ts'
import { nextId } from './ids.ts'
import { type Chat, ChatError, type ChatUser, type FriendRequest, type JsonObject } from './types.ts'

// The first Chinese character of each initial letter, in the order in which pinyin sorts them.
const INITIALS = 'ABCDEFGHJKLMNOPQRSTWXYZ'
/**
 * Position i here belongs to position i of INITIALS, so both strings must keep the same length and
 * order. I, U and V are missing from both because no pinyin syllable starts with them.
 */
const FIRST_CHARACTERS = '阿八嚓哒妸发旮哈讥咔垃妈拿噢妑七呥仨他挖夕丫匝'
const pinyin = new Intl.Collator('zh-CN-u-co-pinyin')

/**
 * Latin letters come back in upper case. Digits, symbols and an empty name all end up under '#',
 * because neither pattern matches them.
 */
function indexLetter(name: string): string {
  const first = name.charAt(0)
  if (/[a-z]/i.test(first)) return first.toUpperCase()
  if (!/\p{Script=Han}/u.test(first)) return '#'
  // Looks for the first boundary character that sorts after the name and takes the letter before
  // it. For 王 that boundary is 夕 at index 20, so index 19 gives 'W'. When no boundary sorts later,
  // findIndex returns -1 and the last letter, 'Z', is taken.
  const next = [...FIRST_CHARACTERS].findIndex((character) => pinyin.compare(character, first) > 0)
  return INITIALS[(next < 0 ? INITIALS.length : next) - 1] ?? '#'
}

/** Whoever has found a person gets a proof of it, without which nobody can send friend requests. */
function discoveryProof(chat: Chat, finderId: string, targetId: string): string {
  // The proof is computed from the two ids and the server's secret, so nothing has to be stored:
  // requestFriend computes it again and compares. The order of the ids matters, so a proof for A
  // finding B doesn't serve B.
  return `vdc1.${createHmac('sha256', chat.state.secret).update(`${finderId}>${targetId}`).digest('base64url')}`
}

/**
 * Remark, description and star come from the viewer's own friend entry and are blank for
 * strangers. The index letter follows the remark if there is one; the `||` lets an empty remark
 * fall back to the nickname.
 */
function personRecord(user: ChatUser, viewer: ChatUser): JsonObject {
  const friend = viewer.friends.get(user.id)
  return {
    userId: user.id,
    username: user.username,
    nickname: user.nickname,
    remark: friend?.remark ?? '',
    moreDesc: friend?.description ?? '',
    sign: user.sign,
    avatar: user.avatar,
    indexLetter: indexLetter(friend?.remark || user.nickname),
    isStar: friend?.starred ? 1 : 0,
    isBlack: viewer.blocked.has(user.id) ? 1 : 0,
  }
}

export function listFriends(chat: Chat, userId: string): JsonObject[] {
  const viewer = userOf(chat, userId)
  return [...viewer.friends.keys()].map((id) => personRecord(userOf(chat, id), viewer))
}

/**
 * Besides the person's record this hands out the capability that requestFriend demands. The
 * viewer's own profile carries none.
 */
export function profile(chat: Chat, viewerId: string, userId: unknown): JsonObject {
  const user = userOf(chat, userId)
  const viewer = userOf(chat, viewerId)
  return {
    ...personRecord(user, viewer),
    isFriend: viewer.friends.has(user.id) ? 1 : 0,
    friendRequestPending: chat.state.friendRequests.some((r) => r.from === viewerId && r.to === user.id),
    discoveryCapability: user.id === viewerId ? '' : discoveryProof(chat, viewerId, user.id),
  }
}

export function searchPerson(chat: Chat, viewerId: string, query: string): JsonObject | null {
  // An exact id matches regardless of preferences, while username and phone match only if their
  // owner allows it. The check for a truthy `phone` keeps people without a number from matching an
  // empty query.
  const found = [...chat.state.users.values()].find(
    ({ id, username, phone, preferences }) =>
      id === query ||
      (username === query && preferences.allowUsernameSearch) ||
      (phone && phone === query && preferences.allowPhoneSearch),
  )
  return found ? profile(chat, viewerId, found.id) : null
}

export function requestFriend(chat: Chat, userId: string, body: JsonObject): void {
  const { state } = chat
  const target = userOf(chat, body.friendId)
  if (target.id === userId) throw new ChatError('不能添加自己为好友', 400)
  // Computed for this very pair, so a proof obtained by another user, or for another target, is
  // refused.
  if (body.discoveryCapability !== discoveryProof(chat, userId, target.id)) {
    throw new ChatError('请重新搜索后再添加', 403)
  }
  if (userOf(chat, userId).friends.has(target.id)) throw new ChatError('对方已是你的好友', 409)
  // Asking again replaces the earlier request instead of adding a second. The new one has a new
  // id, so an answer that names the old id gets the 409 of answerFriendRequest.
  state.friendRequests = state.friendRequests.filter((r) => r.from !== userId || r.to !== target.id)
  const request: FriendRequest = {
    id: nextId(state),
    version: 1,
    from: userId,
    to: target.id,
    description: String(body.desc ?? ''),
    createTime: chat.now(),
  }
  state.friendRequests.push(request)
  signal(chat, target.id, 'evt.friend.requested', { userId })
  chat.onFriendRequest(request)
}

export function listFriendRequests(chat: Chat, userId: string): JsonObject[] {
  return chat.state.friendRequests
    .filter((request) => request.to === userId)
    .map((request) => ({
      userId: request.from,
      username: userOf(chat, request.from).username,
      nickname: userOf(chat, request.from).nickname,
      avatar: userOf(chat, request.from).avatar,
      desc: request.description,
      requestId: request.id,
      requestVersion: request.version,
      createTime: request.createTime,
    }))
}

export function answerFriendRequest(chat: Chat, userId: string, body: JsonObject, accept: boolean): void {
  const { state } = chat
  const friendId = String(body.friendId)
  // The request id and version are optional. A client that sends them answers exactly the request
  // it has seen; without them the pending request from that person is taken.
  const request = state.friendRequests.find(
    (r) =>
      r.to === userId &&
      r.from === friendId &&
      (body.requestId == null || r.id === String(body.requestId)) &&
      (body.requestVersion == null || r.version === Number(body.requestVersion)),
  )
  if (!request) throw new ChatError('好友申请已处理', 409)
  // Removed for acceptance and refusal alike, so a second answer finds nothing and fails with 409.
  state.friendRequests = state.friendRequests.filter((r) => r !== request)
  if (!accept) return
  // Must come before the greeting: post refuses the first message of a direct chat when the
  // receiver isn't among the sender's friends.
  befriend(userOf(chat, userId), userOf(chat, friendId))
  for (const id of [userId, friendId]) signal(chat, id, 'evt.friend.added', { userId, friendId })
  post(chat, {
    senderId: userId,
    target: friendId,
    toGroup: false,
    clientMsgId: `greeting-${request.id}`,
    type: 'txt',
    content: { text: '我通过了你的好友申请，现在我们可以开始聊天了。' },
  })
}

/**
 * Friendship is stored twice, once with each person, and both entries must exist. Calling this for
 * people who are already friends resets their remarks and stars.
 */
export function befriend(a: ChatUser, b: ChatUser): void {
  a.friends.set(b.id, { remark: '', description: '', starred: false })
  b.friends.set(a.id, { remark: '', description: '', starred: false })
}

export function removeFriend(chat: Chat, userId: string, friendId: unknown): void {
  const friend = userOf(chat, friendId)
  // Both halves of the friendship go, but the conversation stays. Once it holds messages,
  // assertMaySpeak still lets the two write to each other.
  userOf(chat, userId).friends.delete(friend.id)
  friend.friends.delete(userId)
  for (const id of [userId, friend.id])
    signal(chat, id, 'evt.friend.removed', { userId, friendId: friend.id })
}

export function updateFriend(
  chat: Chat,
  userId: string,
  friendId: unknown,
  changes: { remark?: string; description?: string; starred?: boolean },
): void {
  // This is the caller's own entry for the friend, so the other person's remark and star for the
  // caller stay as they are.
  const friend = userOf(chat, userId).friends.get(String(friendId))
  if (!friend) throw new ChatError('对方还不是你的好友', 404)
  // Keys missing from `changes` keep their value. A key that is present with undefined would
  // overwrite it.
  Object.assign(friend, changes)
}

export function listBlocked(chat: Chat, userId: string): JsonObject[] {
  const viewer = userOf(chat, userId)
  return [...viewer.blocked].map((id) => personRecord(userOf(chat, id), viewer))
}
