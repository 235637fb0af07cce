/**
 * What the tabs of one user tell each other. Only one of them holds the chat's database; the others get their count
 * of unread messages from it.
 */
export type TabMessage =
  /** A new tab asks for the count. */
  | { type: 'snapshot' }
  | { type: 'count'; count: number }
  /** The user chats in the tab `target`, which asks for the database. */
  | { type: 'takeover'; target: string }
  /** The database comes once the files on their way have arrived. */
  | { type: 'busy'; target: string }
  /** The database is free, for `target` or for whoever comes first. */
  | { type: 'released'; target?: string }

export interface TabChannel {
  send: (message: TabMessage) => void
  close: () => void
}

/** Nothing where the browser has no such channels; each tab then counts for itself. */
export function openTabChannel(
  userId: number | string,
  onMessage: (message: TabMessage) => void,
): TabChannel | undefined {
  try {
    const channel = new BroadcastChannel(`kesto-chat-${userId}`)
    channel.onmessage = ({ data }: MessageEvent<TabMessage | null>) => data && onMessage(data)
    return {
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- only windows have one
      send: (message) => channel.postMessage(message),
      close: () => channel.close(),
    }
  } catch {
    return undefined
  }
}
