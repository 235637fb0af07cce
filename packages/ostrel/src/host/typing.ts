interface Signal {
  conversationId: string
  from: string
  typing: boolean
}

/** The chat service knows nothing of typing, so the tabs of one browser tell each other. */
export function createTyping(userId: string) {
  const tabs = new BroadcastChannel('ostrel-host-typing')
  const signals = new Map<string, Signal>()
  const listeners = new Set<(signal: Signal) => void>()

  async function tell(conversationId: string, typing: boolean) {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has no target origin
    tabs.postMessage({ conversationId, from: userId, typing })
  }

  tabs.onmessage = ({ data }: MessageEvent<Signal>) => {
    if (data.from === userId) return
    signals.set(data.conversationId, data)
    for (const listener of listeners) listener(data)
  }

  return {
    current: (conversationId: string) => signals.get(conversationId) ?? { typing: false },
    onChange(listener: (signal: Signal) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    start: (conversationId: string) => tell(conversationId, true),
    stop: (conversationId: string) => tell(conversationId, false),
  }
}
