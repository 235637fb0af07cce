const KEY = 'tavora_chat_drafts'

type Drafts = Record<string, unknown>

/** What a user has written in the chat and not yet sent. It outlives a reload, but neither this tab nor the sign-out. */
export function readChatDrafts(userId: string): Drafts {
  try {
    const stored = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
    return stored?.userId === userId ? stored.drafts : {}
  } catch {
    return {}
  }
}

export function writeChatDrafts(userId: string, drafts: Drafts): void {
  sessionStorage.setItem(KEY, JSON.stringify({ userId, drafts }))
}

/** Whether the sign-out would lose one. */
export function hasChatDrafts(): boolean {
  try {
    const stored = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
    return Object.values(stored?.drafts ?? {}).some((draft) => (draft as { text?: string }).text?.trim())
  } catch {
    return false
  }
}

export function clearChatDrafts(): void {
  try {
    sessionStorage.removeItem(KEY)
  } catch {
    // Then nothing was stored either.
  }
}
