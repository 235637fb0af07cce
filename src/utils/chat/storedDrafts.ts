const KEY = 'tavora_chat_drafts'

/** What a user has written in the chat and not yet sent. It outlives a reload, but neither this tab nor the sign-out. */
export function readChatDrafts<Draft>(userId: string): Map<string, Draft> {
  try {
    const stored = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
    return new Map(stored?.userId === userId ? stored.drafts : [])
  } catch {
    return new Map()
  }
}

export function writeChatDrafts(userId: string, drafts: ReadonlyMap<string, unknown>): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ userId, drafts: [...drafts] }))
  } catch {
    // Without the storage they still last as long as the document.
  }
}

export function clearChatDrafts(): void {
  try {
    sessionStorage.removeItem(KEY)
  } catch {
    // Then nothing was stored either.
  }
}
