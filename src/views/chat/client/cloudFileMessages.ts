/*
 * Wraps a client so that cloud files sent as text reach the kit under the cloud content type, both
 * in answers to requests and in messageChanged events.
 */
import type { ImMessage, ImWebClient } from 'ostrel'
import { CLOUD_FILE_CONTENT_TYPE, parseCloudReference } from '@/utils/cloud/reference'
import { wrapClient } from './wrapClient'

/** Older clients sent cloud files as text messages; the kit gets them with their own content type. */
export function withCloudFileMessages(client: ImWebClient): ImWebClient {
  return wrapClient(client, {
    async request(name, args) {
      const answer = await client.request<{ messages?: unknown } | null>(name, args)
      if (Array.isArray(answer)) return answer.map(retyped)
      // An answer may be a bare array, an object with messages, or a single message; anything else
      // passes through retyped unchanged.
      return Array.isArray(answer?.messages)
        ? { ...answer, messages: answer.messages.map(retyped) }
        : retyped(answer)
    },
    on: (event, listener) =>
      client.on(event, event === 'messageChanged' ? (message) => listener(retyped(message)) : listener),
  })
}

function retyped(value: unknown): unknown {
  const message = value as Partial<ImMessage> | null
  // A text must also parse as a cloud reference; the message is copied, not altered.
  const isLegacy = message?.contentType === 'txt' && parseCloudReference(message)
  return isLegacy ? { ...message, contentType: CLOUD_FILE_CONTENT_TYPE } : value
}
