/*
 * Sends a plug-in's content as an encoded message to the conversation of the given context, and
 * tells whether that context refuses a feature.
 */
import { encode } from '../../engine/json'
import type { ComposerContext } from '../services/config'

/** Checks no feature: the action that calls it asks `canPerformAction`. */
export async function sendPluginMessage(
  { client, conversation }: ComposerContext,
  contentType: string,
  content: unknown,
  clientMsgId: string,
): Promise<unknown> {
  if (!conversation) throw new Error('conversation_required')
  const { conversationId, groupId, targetId } = conversation
  // A group message names no single receiver, even if the conversation has a `targetId`.
  const receiverId = groupId ? null : targetId
  return client.request('sendMessage', {
    message: { conversationId, receiverId, groupId, clientMsgId, contentType, content: encode(content) },
  })
}

export function isRefused(context: ComposerContext, feature: string): boolean {
  // Only an explicit `false` refuses; a context without `canPerformAction` allows the feature.
  return context.canPerformAction?.(feature) === false
}
