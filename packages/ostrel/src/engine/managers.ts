import { checkAttachmentFile, type ImAttachmentFile } from './config'
import type { ImHistoryCursor, ImHistoryPage } from './history'
import type { IntegerText } from './integers'
import type { ImConversation, ImMessage } from './recordTypes'
import type { PlainObject } from './values'

interface Requester {
  request<T = unknown>(name: string, args?: PlainObject): Promise<T>
}

/** A message as the caller writes it; the engine adds sender, time and status. */
export type ImNewMessage = Pick<ImMessage, 'conversationId' | 'clientMsgId' | 'contentType' | 'content'> &
  Partial<ImMessage>

export interface ImConversationHits {
  conversationId: string
  count: number
  latestMessage: ImMessage
}

export type ImManagers = ReturnType<typeof managers>

/** The client's requests under grouped names; each method issues one request. */
export function managers(client: Requester) {
  /** Sends its argument object unchanged. */
  const passThrough =
    <T = unknown>(name: string) =>
    (args: PlainObject = {}) =>
      client.request<T>(name, args)

  return {
    messages: {
      send: (message: ImNewMessage) => client.request<ImMessage>('sendMessage', { message }),
      getMany: (clientMessageIds: string[]) =>
        client.request<ImMessage[]>('messages.getMany', { clientMessageIds }),
      load: (conversationId: string, options?: { limit?: number; cursor?: ImHistoryCursor | null }) =>
        client.request<ImHistoryPage>('messages.load', { conversationId, ...options }),
      loadAround: (conversationId: string, sequence: IntegerText, before = 10, after = 10) =>
        client.request<ImHistoryPage>('messages.loadAround', { conversationId, sequence, before, after }),
      cachedPage: (conversationId: string, limit = 30, beforeSequence?: IntegerText) =>
        client.request<ImMessage[]>('messages.cachedPage', { conversationId, limit, beforeSequence }),
      retry: (clientMessageId: string) => client.request<ImMessage>('messages.retry', { clientMessageId }),
      revoke: (clientMessageId: string) => client.request('messages.revoke', { clientMessageId }),
      deleteForCurrentUser: (conversationId: string, clientMessageIds: string[]) =>
        client.request('messages.deleteForCurrentUser', { conversationId, clientMessageIds }),
      deleteForAll: (conversationId: string, clientMessageIds: string[]) =>
        client.request('messages.deleteForAll', { conversationId, clientMessageIds }),
      clear: (conversationId: string) => client.request('messages.clear', { conversationId }),
      clearLocal: (conversationId: string) => client.request('messages.clearLocal', { conversationId }),
      search: (query: string, conversationId?: string, limit = 50) =>
        client.request<ImMessage[]>('messages.search', { query, conversationId, limit }),
      searchConversations: passThrough<ImConversationHits[]>('messages.searchConversations'),
    },

    conversations: {
      list: () => client.request<ImConversation[]>('conversations.list'),
      refresh: () => client.request<ImConversation[]>('conversations.refresh'),
      markRead: (conversationId: string, readSequence: IntegerText) =>
        client.request('conversations.markRead', { conversationId, readSequence }),
      update: (conversationId: string, changes: { pinned?: boolean; muted?: boolean }) =>
        client.request('conversations.update', { conversationId, ...changes }),
      hide: (conversationId: string) => client.request('conversations.hide', { conversationId }),
      delete: (conversationId: string) => client.request('conversations.delete', { conversationId }),
    },

    contacts: {
      search: (query: string, source = 0) => client.request('contacts.search', { query, source }),
      updateRemark: (userId: string, changes: { remark?: string; description?: string }) =>
        client.request('contacts.updateRemark', { userId, ...changes }),
      setStarred: (userId: string, starred: boolean) =>
        client.request('contacts.setStarred', { userId, starred }),
      refresh: passThrough<PlainObject[]>('contacts.refresh'),
      requests: passThrough<PlainObject[]>('contacts.requests'),
      accept: passThrough('contacts.accept'),
      reject: passThrough('contacts.reject'),
      get: passThrough('contacts.get'),
      requestFriend: passThrough('contacts.requestFriend'),
      remove: passThrough('contacts.remove'),
      blacklist: passThrough<PlainObject[]>('contacts.blacklist'),
      block: passThrough('contacts.block'),
      unblock: passThrough('contacts.unblock'),
      isBlocked: passThrough('contacts.isBlocked'),
    },

    groups: {
      discover: (query: string, source = 0) => client.request('groups.discover', { query, source }),
      applyToJoin: (
        groupId: string,
        fields: { reason?: string; userNickname?: string; inviteCapability?: string } = {},
      ) => client.request('groups.applyToJoin', { groupId, ...fields }),
      refresh: passThrough<PlainObject[]>('groups.refresh'),
      get: passThrough('groups.get'),
      members: passThrough<PlainObject[]>('groups.members'),
      create: passThrough('groups.create'),
      invite: passThrough('groups.invite'),
      remove: passThrough('groups.remove'),
      setAdministrators: passThrough('groups.setAdministrators'),
      setMembersMuted: passThrough('groups.setMembersMuted'),
      setAllMuted: passThrough('groups.setAllMuted'),
      transferOwnership: passThrough('groups.transferOwnership'),
      update: passThrough('groups.update'),
      updateGovernance: passThrough('groups.updateGovernance'),
      updateMyNickname: passThrough('groups.updateMyNickname'),
      leave: passThrough('groups.leave'),
      disband: passThrough('groups.disband'),
      ensureActive: passThrough('groups.ensureActive'),
    },

    groupApplications: {
      list: passThrough('groupApplications.list'),
      approve: passThrough('groupApplications.approve'),
      reject: passThrough('groupApplications.reject'),
    },

    groupLifecycles: {
      sync: passThrough('groupLifecycles.sync'),
      ack: passThrough('groupLifecycles.ack'),
      handle: passThrough('groupLifecycles.handle'),
    },

    pinnedMessages: {
      list: passThrough('pinnedMessages.list'),
      pin: passThrough('pinnedMessages.pin'),
      cancel: passThrough('pinnedMessages.cancel'),
    },

    attachments: {
      /** `clientTag` names the upload in its progress events. */
      async upload(file: ImAttachmentFile, clientTag = '') {
        checkAttachmentFile(file)
        return client.request('attachments.upload', { file, clientTag })
      },
      refreshAccess: passThrough('attachments.refreshAccess'),
    },

    reports: {
      submit: (fields: PlainObject) => client.request('reports.submit', fields),
    },
  }
}
