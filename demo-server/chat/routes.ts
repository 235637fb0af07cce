// The HTTP side: which request does what. Paths, parameters and answers are those that the messaging client uses.
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { shownFileName } from '../../src/utils/fileName.ts'
import * as contacts from './contacts.ts'
import * as conversations from './conversations.ts'
import type { Faults } from './faults.ts'
import * as groups from './groups.ts'
import { isCurrent, type Hub } from './hub.ts'
import { nextId } from './ids.ts'
import * as media from './media.ts'
import { type Chat, ChatError, type JsonObject, type Session, type StoredFile } from './types.ts'

/**
 * The limit is 104,857,600 bytes. It is passed with the one call that reads an upload, so it
 * doesn't touch how JSON bodies are limited.
 */
const UPLOAD_LIMIT = 100 * 1024 * 1024

/**
 * What serve prepares for an answer once the session has been checked. The userId and address come
 * from the session, so an answer must take the caller from here and not from a uid in the query or
 * body.
 */
interface Call {
  userId: string
  address: string
  /**
   * The type is a cast and checks nothing: a parameter that the client leaves out is undefined at
   * run time. That is why the answers wrap values in String or Number and fall back to defaults.
   */
  query: Record<string, string>
  body: JsonObject
  params: Record<string, string>
  /**
   * A function and not a value, so that a multipart body is read just when an answer asks for it.
   * 'oss/upload' is the one that does.
   */
  upload: () => Promise<Omit<StoredFile, 'id'>>
}

/**
 * May return a value or a promise, since serve awaits it. Returning nothing is fine and reaches
 * the client as null; a refusal is thrown as a ChatError.
 */
type Answer = (call: Call) => unknown

/**
 * Pages count from 1. With pageNum 3 and pageSize 20 the start is (3 - 1) * 20 = 40, so rows 40 to
 * 59 are sent. A page past the end has no rows, but total still counts them all.
 */
function pageOf(rows: JsonObject[], query: Record<string, string>): JsonObject {
  // A missing, zero or unreadable size becomes 100 through the ||, and a size of 500 is cut to
  // 100.
  const size = Math.min(Number(query.pageSize) || 100, 100)
  const start = (Math.max(Number(query.pageNum) || 1, 1) - 1) * size
  return { rows: rows.slice(start, start + size), total: rows.length }
}

/** The rows that follow `cursor`, the key of the last row that the client has. */
function cursorPage<T>(rows: T[], keyOf: (row: T) => string, query: Record<string, string>) {
  const size = Math.min(Number(query.pageSize) || 100, 100)
  // The search gives -1 for a cursor that is no longer in the list, and the + 1 turns that into 0,
  // so the client starts again from the top. A cursor found at index 99 continues at 100.
  const start = query.cursor ? rows.findIndex((row) => keyOf(row) === query.cursor) + 1 : 0
  const taken = rows.slice(start, start + size)
  const hasMore = start + size < rows.length
  // A further row means that this page is full, so there is a last row to take the key from. With
  // 250 rows and a size of 100, the page from 200 gives 300 < 250, which is false, and the null
  // cursor ends the paging.
  return { taken, hasMore, nextCursor: hasMore ? keyOf(taken.at(-1)!) : null }
}

/**
 * The keys are paths without the leading slash, which registerRoutes adds. The router prefers
 * fixed segments to parameters, so 'app/group/base/list' isn't taken for a :groupId, whatever the
 * order here.
 */
function getRoutes(chat: Chat): Record<string, Answer> {
  const { state } = chat
  return {
    'app/user/getInfo': ({ userId }) => contacts.profile(chat, userId, userId),
    'app/user/query': ({ userId, query }) => contacts.searchPerson(chat, userId, String(query.queryStr)),
    'app/user/blacklist/list': ({ userId, query }) => pageOf(contacts.listBlocked(chat, userId), query),
    'app/user/blacklist/isIn': ({ userId, query }) =>
      conversations.userOf(chat, userId).blocked.has(String(query.toUid)),
    'app/friend/list': ({ userId, query }) => pageOf(contacts.listFriends(chat, userId), query),
    'app/friend/info': ({ userId, query }) => contacts.profile(chat, userId, query.friendId),
    'app/friend/reqList': ({ userId, query }) => pageOf(contacts.listFriendRequests(chat, userId), query),

    'app/group/base/list': ({ userId, query }) => pageOf(groups.listGroups(chat, userId), query),
    'app/group/base/query': ({ userId, query }) => groups.discoverGroup(chat, userId, String(query.queryStr)),
    'app/group/base/:groupId': ({ userId, params }) => groups.groupRecord(chat, userId, params.groupId),
    'app/group/member/cursor-list': ({ userId, query }) => {
      // The key function must give the same text that the client sends back as cursor, hence the
      // String around userId.
      const members = groups.listMembers(chat, userId, query.groupId)
      const { taken, ...rest } = cursorPage(members, (member) => String(member.userId), query)
      return { rows: taken, ...rest }
    },
    'app/group/apply/list': ({ userId, query }) =>
      pageOf(groups.listApplications(chat, userId, query.groupId), query),
    'app/group/lifecycle/sync': ({ userId, query }) =>
      groups.lifecyclesAfter(chat, userId, Number(query.afterVersion), Number(query.limit) || 100),

    'chat/conversation/cloud/cursor-list': ({ userId, address, query }) => {
      const all = conversations.listConversations(chat, userId)
      const { taken, ...rest } = cursorPage(all, (conversation) => conversation.id, query)
      // Records are built after the cut, so just the conversations of this page cost that work.
      const rows = taken.map((entry) => conversations.conversationRecord(chat, entry, userId, address))
      return { rows, ...rest }
    },
    'chat/conversation/cloud/list': ({ userId, address }) =>
      conversations
        .listConversations(chat, userId)
        .map((entry) => conversations.conversationRecord(chat, entry, userId, address)),
    'chat/conversation/cloud/info': ({ userId, address, query }) => {
      const conversation = conversations.findConversation(chat, userId, query.conversationId)
      // The optional chaining treats a conversation that isn't found and one without messages
      // alike: both are answered with null and not with an error.
      if (!conversation?.messages.length) return null
      return conversations.conversationRecord(chat, conversation, userId, address)
    },
    'chat/msg/pin/list': ({ userId, address, query }) =>
      conversations.pinnedMessages(chat, userId, query.conversationId, address),

    'msgCollect/query': ({ userId, address, query }) => {
      // New favourites are pushed at the end, so reversing puts the latest first. Both filter and
      // toReversed return new arrays and leave the stored order alone.
      const own = state.favourites.filter((favourite) => favourite.userId === userId).toReversed()
      // The content travels as JSON text inside the JSON answer, so the client has to parse it a
      // second time.
      const rows = own.map(({ id, message, createTime }) => ({
        id,
        type: message.type,
        contentType: message.type,
        content: JSON.stringify(media.attachmentsWithAddress(chat, message.content, address)),
        fingerprint: message.clientMsgId,
        createTime,
      }))
      // Paging comes after the filter, so total counts this user's favourites and not everybody's.
      return pageOf(rows, query)
    },
  }
}

/**
 * Same key format as getRoutes, but served as POST. Some of these take their parameters from the
 * query and not from the body, as blocking, friend removal and disbanding do, so check which one
 * the client fills before changing a line.
 */
function postRoutes(chat: Chat, hub: Hub): Record<string, Answer> {
  const { state } = chat
  // Builds an answer from a function that turns the body into the fields to change. The three
  // friend routes below share the call and differ just in those fields: starring passes only
  // starred, and so names no remark.
  const friendly =
    (changes: (body: JsonObject) => Parameters<typeof contacts.updateFriend>[3]): Answer =>
    ({ userId, body }) =>
      contacts.updateFriend(chat, userId, body.friendId, changes(body))

  return {
    'app/im/session/websocket-ticket': ({ userId }) => hub.issueTicket(userId),

    'app/user/update': ({ userId, address, body }) => {
      // Fields that the body leaves out keep their value, while an empty sign is stored as such.
      // The test is for undefined and not for falsy values, or nobody could clear the text.
      const user = conversations.userOf(chat, userId)
      if (body.sign !== undefined) user.sign = String(body.sign)
      if (body.avatar !== undefined) user.avatar = media.pictureAddress(chat, body.avatar, address)
      return contacts.profile(chat, userId, userId)
    },
    'app/user/setting/info': ({ userId }) => conversations.userOf(chat, userId).preferences,
    'app/user/setting/update': ({ userId, body }) => {
      const { preferences } = conversations.userOf(chat, userId)
      // Walks the stored keys and not those of the body, so a request can't add settings that the
      // user doesn't have.
      for (const key of Object.keys(preferences)) {
        // Whatever is sent is stored as 1 or 0: "1" and true become 1, while 2, null and
        // unreadable text become 0.
        if (body[key] !== undefined) preferences[key] = Number(body[key]) === 1 ? 1 : 0
      }
      return preferences
    },
    'app/user/blacklist/add': ({ userId, query }) => {
      // The braces keep the result of add from being returned, so the client gets null and not the
      // collection of blocked ids.
      conversations.userOf(chat, userId).blocked.add(conversations.userOf(chat, query.toUid).id)
    },
    'app/user/blacklist/cancel': ({ userId, query }) => {
      conversations.userOf(chat, userId).blocked.delete(String(query.toUid))
    },

    'app/friend/setRemarkOrDesc': friendly((body) => ({
      remark: String(body.remark ?? ''),
      description: String(body.desc ?? ''),
    })),
    'app/friend/markStar': friendly(() => ({ starred: true })),
    'app/friend/unmarkStar': friendly(() => ({ starred: false })),
    'app/friend/req': ({ userId, body }) => contacts.requestFriend(chat, userId, body),
    'app/friend/agree': ({ userId, body }) => contacts.answerFriendRequest(chat, userId, body, true),
    'app/friend/refuse': ({ userId, body }) => contacts.answerFriendRequest(chat, userId, body, false),
    'app/friend/delete': ({ userId, query }) => contacts.removeFriend(chat, userId, query.friendId),

    'app/group/base/create': ({ userId, body }) => {
      // The client gets the record made for this user, not the stored group that createGroup
      // returns.
      const group = groups.createGroup(chat, userId, body.groupMember)
      return groups.groupRecord(chat, userId, group.id)
    },
    'app/group/base/:groupId/invite-capability': ({ userId, params }) =>
      groups.inviteCapability(chat, userId, params.groupId),
    'app/group/base/setAdmin': ({ userId, body }) =>
      groups.setAdministrators(chat, userId, body.groupId, body.members, true),
    'app/group/base/cancelAdmin': ({ userId, body }) =>
      groups.setAdministrators(chat, userId, body.groupId, body.members, false),
    'app/group/base/transference': ({ userId, body }) =>
      groups.transferOwnership(chat, userId, body.groupId, body.member),
    'app/group/base/setSwitch': ({ userId, body }) => groups.setSwitches(chat, userId, body),
    'app/group/base/modifyInfo': ({ userId, address, body }) => {
      // Loose equality covers both null and a missing avatar. The converted value is spread last
      // below, so it replaces the raw one from the body.
      const avatar = body.avatar == null ? null : media.pictureAddress(chat, body.avatar, address)
      groups.modifyGroup(chat, userId, { ...body, avatar })
    },
    'app/group/base/disbandGroup': ({ userId, query }) => groups.disbandGroup(chat, userId, query.id),
    'app/group/member/invitation': ({ userId, body }) =>
      groups.invite(chat, userId, body.groupId, body.members, String(body.applyReason ?? '')),
    'app/group/member/remove': ({ userId, body }) =>
      groups.removeMembers(chat, userId, body.groupId, body.members),
    'app/group/member/mute': ({ userId, body }) => groups.muteMembers(chat, userId, body),
    'app/group/member/modifyNickname': ({ userId, body }) => groups.modifyNickname(chat, userId, body),
    'app/group/member/exit': ({ userId, body }) => groups.leaveGroup(chat, userId, body.groupId),
    'app/group/apply': ({ userId, body }) => groups.applyToJoin(chat, userId, body),
    'app/group/apply/agree': ({ userId, body }) => groups.decideApplication(chat, userId, body, true),
    'app/group/apply/refuse': ({ userId, body }) => groups.decideApplication(chat, userId, body, false),
    // Events stay there for the user's other devices, so there is nothing to remember.
    'app/group/lifecycle/ack': () => null,
    'app/group/lifecycle/handle': ({ userId, body }) => groups.handleLifecycle(chat, userId, body),

    'chat/conversation/mark_read': ({ userId, body }) =>
      conversations.markRead(chat, userId, body.conversationId, Number(body.readSeq)),
    'chat/conversation/update': ({ userId, body }) =>
      conversations.changeView(chat, userId, body.conversationId, {
        ...(body.isPinned !== undefined && { pinned: Number(body.isPinned) === 1 }),
        ...(body.receiveMsgOpt !== undefined && { muted: Number(body.receiveMsgOpt) !== 0 }),
      }),
    'chat/conversation/hide': ({ userId, body }) =>
      conversations.changeView(chat, userId, body.conversationId, { hidden: true }),
    'chat/conversation/delete': ({ userId, body }) => {
      // Deleting is clearing plus hiding, both for this user's view. The 'clear' route does just
      // the first half and leaves the hidden flag alone.
      const conversation = conversations.clearConversation(chat, userId, body.conversationId)
      conversations.viewOf(conversation, userId).hidden = true
    },
    'chat/conversation/clear': ({ userId, body }) => {
      // The braces drop the returned conversation, so the stored object with its messages isn't
      // sent to the client.
      conversations.clearConversation(chat, userId, body.conversationId)
    },
    'chat/msg/pullBatch': ({ userId, address, body }) => {
      const ranges = (body.ranges ?? []) as conversations.RangeRequest[]
      // The answer maps each conversation id to its page. If an id is asked for twice, the later
      // page replaces the earlier one; without ranges the answer is an empty object.
      return Object.fromEntries(
        ranges.map((range) => [range.conversationId, conversations.pullPage(chat, userId, range, address)]),
      )
    },
    'chat/msg/pullByConversation': ({ userId, address, body }) =>
      conversations.pullPage(chat, userId, body as unknown as conversations.RangeRequest, address),
    'chat/msg/revoke': ({ userId, body }) =>
      conversations.revoke(chat, userId, body.conversationId, body.clientMsgId),
    'chat/msg/delete': ({ userId, body }) =>
      conversations.deleteForUser(chat, userId, body.conversationId, body.clientMsgIds),
    'chat/msg/deleteBoth': ({ userId, body }) =>
      conversations.deleteForAll(chat, userId, body.conversationId, body.clientMsgIds),
    'chat/msg/pin': ({ userId, body }) => conversations.setPinned(chat, userId, body, true),
    'chat/msg/pin/cancel': ({ userId, body }) => conversations.setPinned(chat, userId, body, false),

    'msgCollect/add': ({ userId, body }) => {
      // A message that doesn't exist, one in a conversation that this user can't find and a
      // revoked one all get the same answer.
      const message = state.messages.get(String(body.messageId))
      const readable = message && conversations.findConversation(chat, userId, message.conversationId)
      if (!readable || message.revoked) throw new ChatError('消息不存在', 404)
      // Favourites are unique for a user and message. Adding one again changes nothing and still
      // succeeds, so a client may repeat the request.
      const known = state.favourites.some(
        (entry) => entry.userId === userId && entry.message.clientMsgId === message.clientMsgId,
      )
      // The entry holds the message object itself and no copy, so later changes made to that
      // object show in the favourite too.
      if (!known) state.favourites.push({ id: nextId(state), userId, message, createTime: chat.now() })
    },
    'msgCollect/delete': ({ userId, body }) => {
      // Keeps an entry if either the owner or the id differs, so another user's favourite survives
      // even when its id is sent. This puts a new array in the state: read it through state each
      // time and don't hold on to the old one.
      state.favourites = state.favourites.filter((f) => f.userId !== userId || f.id !== String(body.id))
    },
    'app/report/add': ({ userId, body }) => {
      // userId comes after the spread, so a userId in the body can't replace that of the reporter.
      state.reports.push({ ...body, userId, createTime: chat.now() })
    },
    'oss/upload': async ({ address, upload }) => {
      // The upload is read and checked in full before storeFile runs, so a refused or broken one
      // leaves nothing in the state.
      const file = media.storeFile(state, await upload())
      const url = media.fileAddress(chat, file, address)
      return {
        ossId: file.id,
        url,
        originalName: file.name,
        size: file.data.length,
        mimeType: file.mime,
        ...(file.mime.startsWith('video/') && { coverUrl: media.coverAddress(url) }),
      }
    },
    'oss/attachment/access': ({ userId, address, body }) => {
      // An unknown file and a forbidden one get the same answer, which therefore doesn't tell
      // whether the id exists. The lifetime passed to fileAddress is in milliseconds, while the
      // client is told seconds.
      const file = state.files.get(String(body.ossId))
      if (!file || !mayOpen(chat, userId, body)) throw new ChatError('附件不存在或无权访问', 403)
      return {
        attachmentId: file.id,
        url: media.fileAddress(chat, file, address, media.REFRESHED_SECONDS * 1000),
        expiresInSeconds: media.REFRESHED_SECONDS,
        fileName: file.name,
        mimeType: file.mime,
      }
    },
  }
}

/**
 * Returns the file without an id, which it gets when it is stored. The whole content is held in
 * memory.
 */
async function uploadedFile(request: FastifyRequest): Promise<Omit<StoredFile, 'id'>> {
  const part = await request.file({ limits: { fileSize: UPLOAD_LIMIT } })
  if (!part) throw new ChatError('请选择文件', 400)
  // A name that shownFileName would change is refused and not quietly altered, so the stored name
  // is exactly the one that was sent.
  if (shownFileName(part.filename) !== part.filename) throw new ChatError('文件名含有无效字符', 400)
  return { name: part.filename, mime: part.mimetype, data: await part.toBuffer() }
}

/** Attachments open through the message that carries them, or through the favourite that kept it. */
function mayOpen(chat: Chat, userId: string, { conversationId, clientMsgId, ossId }: JsonObject): boolean {
  // An id such as "favorite_12" stands for favourite "12" and not for a conversation. Anything
  // else doesn't match, leaves favouriteId undefined and goes on to the check by message.
  const [, favouriteId] = /^favorite_(\d+)$/.exec(String(conversationId)) ?? []
  if (favouriteId) {
    // The favourite has to belong to the caller. It decides alone here, without a look at the
    // conversation that the message came from.
    const favourite = chat.state.favourites.find((f) => f.id === favouriteId && f.userId === userId)
    return String(favourite?.message.content.ossId) === String(ossId)
  }
  // A message that isn't found fails at the first comparison, because undefined never equals a
  // string. The message must also lie in the named conversation, or a client could name one that
  // it can read together with a message from another.
  const message = chat.state.messages.get(String(clientMsgId))
  return (
    message?.conversationId === String(conversationId) &&
    !message.revoked &&
    JSON.stringify(message.content).includes(String(ossId)) &&
    conversations.findConversation(chat, userId, conversationId) !== null
  )
}

function sendFile(request: FastifyRequest, reply: FastifyReply, file: StoredFile): FastifyReply {
  const size = file.data.length
  reply
    .header('accept-ranges', 'bytes')
    .header('cache-control', 'private, max-age=86400')
    // Whatever people upload must not run as a page of this site.
    .header('content-security-policy', 'sandbox')
    .header('x-content-type-options', 'nosniff')
    .type(file.mime)
  // Reads a single range with a start, such as "bytes=100-199" or "bytes=100-". Other forms, such
  // as "bytes=-500" or several ranges, don't match and get the whole file with status 200, which
  // HTTP allows.
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  if (first === undefined) return reply.send(file.data)
  const from = Number(first)
  // Both ends are inclusive. For 1000 bytes, "bytes=900-" and "bytes=900-5000" both give 900 to
  // 999; subarray excludes its end, so the + 1 below makes that 100 bytes.
  const to = last ? Math.min(Number(last), size - 1) : size - 1
  // True for a start past the end, for a reversed range and for any range of an empty file, where
  // to is -1. The header tells the player the real size.
  if (from > to) return reply.code(416).header('content-range', `bytes */${size}`).send()
  return reply
    .code(206)
    .header('content-range', `bytes ${from}-${to}/${size}`)
    .send(file.data.subarray(from, to + 1))
}

export function registerRoutes(
  app: FastifyInstance,
  chat: Chat,
  hub: Hub,
  faults: Faults,
  reportGap: (text: string) => void,
): void {
  const { state } = chat

  // The client may live on another origin, as it does with a real service.
  app.addHook('onRequest', async (request, reply) => {
    // Set before anything can throw, so that error answers carry it too. Without it a browser
    // would hide the status and message from a client on another origin.
    reply.header('access-control-allow-origin', '*')
    // Browsers send this preflight without the authorization header, so it is answered before any
    // session check. It also comes before the refusal below: during a simulated outage the client
    // then sees the 503 and not a failed preflight.
    if (request.method === 'OPTIONS') {
      await reply
        .header('access-control-allow-methods', 'GET, POST')
        .header('access-control-allow-headers', 'authorization, uid, content-type')
        .header('access-control-max-age', '600')
        .code(204)
        .send()
    } else if (faults.refusing && !request.ws) throw new ChatError('服务维护中', 503, 503)
  })
  app.options('/*', () => undefined)

  // Clients name the type also when they send nothing.
  app.removeContentTypeParser('application/json')
  // Empty text becomes an empty object, where JSON.parse would throw. Broken JSON still throws a
  // SyntaxError, which the error handler turns into a 400.
  app.addContentTypeParser(
    'application/json',
    { parseAs: 'string' },
    async (_: FastifyRequest, text: string) => (text ? JSON.parse(text) : {}),
  )

  // A ChatError is meant for the user, so its code and message are passed on. Anything else is
  // logged, and the client gets a general text without the details.
  app.setErrorHandler((error, request, reply) => {
    if (error instanceof ChatError) {
      return reply.code(error.status).send({ code: error.code, msg: error.message })
    }
    request.log.error(error)
    // A SyntaxError from the JSON parser has no status of its own and would otherwise count as a
    // 500. Errors of the framework bring theirs along.
    const status = error instanceof SyntaxError ? 400 : ((error as { statusCode?: number }).statusCode ?? 500)
    return reply.code(status).send({ code: status, msg: status < 500 ? '请求无效' : '服务异常，请稍后重试' })
  })
  app.setNotFoundHandler((request, reply) => {
    reportGap(`chat service: nobody serves ${request.method} ${request.url}`)
    return reply.code(404).send({ code: 404, msg: `接口不存在：${request.method} ${request.url}` })
  })

  // The token must be known, its session still current, and the uid header must name the user of
  // that session. Any failure gives the same 401.
  function signedIn(request: FastifyRequest): Session {
    const token = request.headers.authorization?.replace(/^Bearer /, '') ?? ''
    const session = state.sessions.get(token)
    if (!session || !isCurrent(chat, session) || session.userId !== request.headers.uid) {
      throw new ChatError('登录已过期', 401, 401)
    }
    return session
  }

  // Turns an answer into a request handler. The session is checked first, so no answer runs for
  // somebody who isn't signed in, and whatever is thrown goes to the error handler.
  const serve = (answer: Answer) => async (request: FastifyRequest) => {
    const { userId, address } = signedIn(request)
    const data = await answer({
      userId,
      address,
      query: request.query as Record<string, string>,
      body: (request.body ?? {}) as JsonObject,
      params: request.params as Record<string, string>,
      upload: () => uploadedFile(request),
    })
    // An undefined value would vanish from the JSON, so it is sent as null and the client finds
    // data in each successful answer.
    return { code: 200, msg: '操作成功', data: data ?? null }
  }
  for (const [path, answer] of Object.entries(getRoutes(chat))) app.get(`/${path}`, serve(answer))
  for (const [path, answer] of Object.entries(postRoutes(chat, hub))) app.post(`/${path}`, serve(answer))

  // Players ask for parts of a file, which are counted in its own bytes.
  app.get('/oss/file/:id/:name', { compress: false }, (request, reply) => {
    const { id } = request.params as { id: string }
    const query = request.query as Record<string, string>
    // This route doesn't use signedIn, because image and video elements can't send the
    // authorization header. The expiry and signature in the address take its place; the name in
    // the path isn't read.
    const file = media.openFile(chat, id, Number(query.expires), String(query.signature))
    // The same stored file answers with a still picture when the query asks for a snapshot. It is
    // opened first, so the address has to pass openFile in this case too.
    if (query['x-oss-process']?.startsWith('video/snapshot')) {
      return reply.type('image/svg+xml').send(media.videoStill(file))
    }
    return sendFile(request, reply, file)
  })
}
