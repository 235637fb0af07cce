/*
 * Turns one particular failure of messages.load into an empty history. When the service calls the
 * conversation invalid on the first page, the directory and then the service are asked whether
 * this is a colleague's chat that doesn't exist yet; otherwise the failure is thrown on.
 */
import { singleConversationId, type ImWebClient } from 'ostrel'
import { wrapClient, type DirectoryContext } from './wrapClient'

/** A chat with an employee that the service doesn't know yet opens with an empty history. */
export function withNewDirectChatFallback(
  client: ImWebClient,
  { getContacts, isCurrent }: DirectoryContext,
): ImWebClient {
  async function isNewDirectChat(conversationId: unknown): Promise<boolean> {
    const me = client.getSessionSnapshot()?.userId
    const people = await getContacts().catch(() => undefined)
    if (!me || !isCurrent()) return false
    // People outside the directory are ruled out before the service is asked. A directory that
    // fails to load rules out everyone.
    if (!people?.some(({ userId }) => singleConversationId(me, userId) === conversationId)) return false
    const known = await client.request('extensions.requestJson', {
      method: 'GET',
      path: 'chat/conversation/cloud/info',
      query: { conversationId },
    })
    return known === null && isCurrent()
  }

  return wrapClient(client, {
    async request(name, args = {}) {
      try {
        // The await is needed for a rejection to reach the catch below.
        return await client.request(name, args)
      } catch (failure) {
        const isUnknown = (failure as { code?: string }).code === 'invalid_conversation_response'
        const isFirstPage = name === 'messages.load' && !args.cursor
        if (!isUnknown || !isFirstPage || !isCurrent() || !(await isNewDirectChat(args.conversationId)))
          throw failure
        return { messages: [], nextCursor: null, hasMore: false, repairedGap: false, complete: true }
      }
    },
  })
}
