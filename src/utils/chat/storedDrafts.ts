const KEY = 'tavora_chat_drafts'

type Drafts = Map<string, unknown>

const draftsByUser = new Map<string, Drafts>()

/** What a user has written in the chat and not yet sent. It outlives a reload, but neither this tab nor the sign-out. */
export function chatDraftsOf<Draft>(userId: string): Map<string, Draft> {
  if (!draftsByUser.has(userId)) draftsByUser.set(userId, readStored(userId))
  return draftsByUser.get(userId) as Map<string, Draft>
}

export function storeChatDrafts(userId: string, drafts: ReadonlyMap<string, unknown>): void {
  // The chat page saves once more when it goes, which may be after the sign-out.
  if (draftsByUser.get(userId) !== drafts) return
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ userId, drafts: [...drafts] }))
  } catch {
    // Without the storage they still last as long as the document.
  }
}

export function clearChatDrafts(): void {
  draftsByUser.clear()
  try {
    sessionStorage.removeItem(KEY)
  } catch {
    // Then nothing was stored either.
  }
}

function readStored(userId: string): Drafts {
  try {
    const stored = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
    return new Map(stored?.userId === userId ? stored.drafts : [])
  } catch {
    return new Map()
  }
}
