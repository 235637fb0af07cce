// What the chat service remembers. Sequences, versions and times are ordinary numbers here; ids are decimal text,
// because they are too large for numbers.

export type JsonObject = Record<string, unknown>

export interface ChatUser {
  id: string
  /** The user's id in the application. */
  personId: number
  department: string
  roleNames: string[]
  isPartner: boolean
  username: string
  phone: string
  nickname: string
  sign: string
  avatar: string
  /** Friends by id; a friendship is kept on both sides. */
  friends: Map<string, Friendship>
  blocked: Set<string>
  preferences: Record<string, number>
  /** The person answers by itself until somebody signs in as it. */
  answers: boolean
  lifecycleVersion: number
  /** The user's standing in each group that it left, lost or came back to. */
  lifecycles: Map<string, Lifecycle>
}

export interface Friendship {
  remark: string
  description: string
  starred: boolean
}

export interface FriendRequest {
  id: string
  version: number
  from: string
  to: string
  description: string
  createTime: number
}

export interface Session {
  userId: string
  /** Where the client reaches the service; attachments get addresses below it. */
  address: string
  expiresAt: number
  /** Whether whoever began it is still signed in to the application. */
  isSignedIn: () => boolean
}

export interface Member {
  userId: string
  nickname: string
  /** 0 member, 1 administrator, 2 owner. */
  role: number
  /** 0 when the member may speak. */
  muteUntil: number
}

export interface Group {
  id: string
  name: string
  avatar: string
  notice: string
  introduction: string
  switches: Record<GroupSwitch, number>
  members: Map<string, Member>
  applications: GroupApplication[]
  inviteToken: string
}

export type GroupSwitch =
  'groupingVerification' | 'privacyGroups' | 'allowPrivateChat' | 'allPersonProhibitMsg'

export interface GroupApplication {
  id: string
  userId: string
  nickname: string
  inviterId: string
  reason: string
  /** 0 waiting, 1 approved, 2 refused. */
  status: number
  createTime: number
}

export type LifecycleState = 'active' | 'left' | 'removed' | 'dissolved'

export interface Lifecycle {
  version: number
  eventId: string
  groupId: string
  eventType: string
  state: LifecycleState
  visibility: 'visible' | 'hidden' | 'deleted'
  occurredAt: number
  operatorId: string
  operatorNickname: string
  groupName: string
  groupAvatar: string
  targetMembers: JsonObject[]
}

export interface ChatMessage {
  conversationId: string
  clientMsgId: string
  serverMsgId: string
  seq: number
  senderId: string
  receiverId: string | null
  groupId: string | null
  type: string
  content: JsonObject
  meta: JsonObject
  clientTime: number
  time: number
  revoked: { operatorId: string; operatorName: string; recalledAt: number } | null
  deleted: boolean
  deletedFor: Set<string>
}

export interface MutationEvent {
  eventSeq: number
  eventId: string
  eventType: 'REVOKE' | 'DELETE' | 'READ' | 'PIN' | 'UNPIN'
  actorUserId: string
  occurredAt: number
  /** Only this user gets the event; everybody does when it is absent. */
  onlyFor?: string
  details: JsonObject
}

/** How one user sees one conversation. */
export interface View {
  minSeq: number
  readSeq: number
  /** Up to where the others know that the user has read. Writing a message moves only `readSeq`. */
  confirmedSeq: number
  pinned: boolean
  muted: boolean
  hidden: boolean
}

export interface Conversation {
  id: string
  /** The two people of a direct chat; empty for a group. */
  peers: string[]
  groupId: string | null
  /** The message of sequence n is at n - 1. */
  messages: ChatMessage[]
  events: MutationEvent[]
  views: Map<string, View>
  pins: { clientMsgId: string; operatorId: string; time: number }[]
}

export interface StoredFile {
  id: string
  name: string
  mime: string
  data: Buffer
}

export interface Favourite {
  id: string
  userId: string
  message: Pick<ChatMessage, 'clientMsgId' | 'conversationId' | 'type' | 'content' | 'senderId'>
  createTime: number
}

export interface ChatState {
  /** A service that has forgotten everything is another service, and its clients' stored chats are another's too. */
  id: string
  lastId: bigint
  secret: string
  users: Map<string, ChatUser>
  sessions: Map<string, Session>
  conversations: Map<string, Conversation>
  groups: Map<string, Group>
  /** The group of all colleagues. */
  companyGroupId?: string
  messages: Map<string, ChatMessage>
  friendRequests: FriendRequest[]
  files: Map<string, StoredFile>
  favourites: Favourite[]
  reports: JsonObject[]
}

/** A websocket frame, in both directions. */
export interface Frame {
  v: 2
  op: string
  f?: string
  fd?: string
  t?: string
  tk?: string
  qos?: boolean
  self?: boolean
  fp?: string
  cid?: string
  seq?: number
  cm?: number
  sm?: number
  d: JsonObject
}

/** The running service, as its parts see it. */
export interface Chat {
  state: ChatState
  now: () => number
  /** Sends a frame to everywhere the user is signed in, except the connection it came from. */
  push: (userId: string, frame: Frame, except?: object) => void
  /** Called with every message once it is stored. */
  onMessage: (message: ChatMessage) => void
  onFriendRequest: (request: FriendRequest) => void
}

/** A refusal that the user may read. */
export class ChatError extends Error {
  constructor(
    message: string,
    readonly code = 500,
    readonly status = 200,
  ) {
    super(message)
  }
}
