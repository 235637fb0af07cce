import type { ImConversation } from '../../engine/recordTypes'
import { randomId } from './content'

/** The fields that make a new message one of this conversation. */
export function newMessageTo({ conversationId, groupId, targetId }: ImConversation) {
  return {
    conversationId,
    clientMsgId: randomId(),
    ...(groupId ? { groupId, receiverId: null } : { receiverId: targetId }),
    sdkStatus: 'pending',
  }
}
