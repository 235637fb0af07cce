import type { IntegerText } from './integers'

export type ImMessageStatus = 'pending' | 'sending' | 'sent' | 'failed' | 'read' | 'revoked'

export interface ImRevokeInfo {
  operatorId: string | null
  operatorName: string | null
  recalledAt: IntegerText | null
}

export interface ImMessage {
  conversationId: string
  /** The message's identity, also before the service has seen it. */
  clientMsgId: string
  /** By convention the JSON text of the content object. */
  content: string
  sendTime: IntegerText
  senderId: string | null
  /** Set on single-chat messages. */
  receiverId: string | null
  /** Set on group messages. */
  groupId: string | null
  serverMsgId: string | null
  /** Null while the service has not numbered the message. */
  seq: IntegerText | null
  contentType: string
  /** 0 on its way, 1 sent, 2 failed; follows from `sdkStatus`. */
  status: 0 | 1 | 2
  sdkStatus: ImMessageStatus
  /** JSON text; holds `mentions`, where "-1" stands for every member. */
  ex: string | null
  /** JSON text. */
  quote: string | null
  senderName: string | null
  senderAvatar: string | null
  revokeInfo: ImRevokeInfo | null
  failureCode?: string
  failureReason?: string
}

export type ImLifecycleState = 'active' | 'left' | 'removed' | 'dissolved'

/** This user's standing in a group. */
export interface ImGroupLifecycle {
  version: IntegerText
  eventId: string
  groupId: string
  eventType: string
  state: ImLifecycleState
  visibility: 'visible' | 'hidden' | 'deleted'
  occurredAt: IntegerText
  operatorId: string | null
  operatorNickname: string | null
  groupName: string | null
  groupAvatar: string | null
  targetMembers: Record<string, unknown>[]
}

export interface ImConversation {
  conversationId: string
  /** 0 single chat, 2 group. */
  conversationType: 0 | 2
  targetId: string
  groupId: string | null
  name: string | null
  avatar: string | null
  lastMessage: string | null
  lastMessageType: string
  lastMessageTime: IntegerText | null
  lastMessageStatus: ImMessageStatus | null
  /** 1 when a message of this user wasn't accepted and the conversation hasn't been looked at since. */
  sendFailed: 0 | 1
  activityTime: IntegerText | null
  /** Messages at or below it are not shown. */
  minSeq: IntegerText
  maxSeq: IntegerText
  readSeq: IntegerText
  isPinned: 0 | 1
  /** Anything but 0 means muted. */
  receiveMsgOpt: 0 | 1 | 2
  /** 0 no mention, 1 everybody mentioned, 2 this user mentioned. */
  groupAtType: number
  applyGroup: number
  groupLifecycle: ImGroupLifecycle | null
}

export interface ImAttachmentContent {
  url: string
  mime: string
  size: number
  name?: string
  width?: number
  height?: number
  duration?: number
  coverUrl?: string
  [field: string]: unknown
}

export interface ImMessageQuery {
  conversationId?: string | null
  /** Only messages that the service has not numbered. */
  localOnly?: boolean
  order?: 'sequence' | 'time'
  /** Anything but "asc" is descending. */
  direction?: 'asc' | 'desc'
  minSequenceExclusive?: IntegerText | null
  maxSequenceInclusive?: IntegerText | null
  beforeSequence?: IntegerText | null
  /** Only what the answer would hold after this message, for reading on where another query has stopped. */
  after?: ImMessage
  /** Already normalised as in the store's search. */
  search?: string | null
  limit?: number | null
}

/** Stretches of sequences, first and last included, whose messages the store holds completely. */
export interface ImCoverage {
  conversationId: string
  ranges: [first: IntegerText, last: IntegerText][]
}

/** What remains of a deleted message, so that it is never stored again. */
export interface ImDeletion {
  conversationId: string
  clientMsgId: string
  /** Still to be sent to the service for the current user. */
  pending: boolean
}
