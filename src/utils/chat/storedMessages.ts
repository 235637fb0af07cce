import { readText, readTexts, removeStorage, writeText } from '../storage'

const KNOWN = 'tavora_chat_user.'
const LEFT = 'tavora_chat_left.'

/** The chat has ids of its own, and keeps a user's messages in the browser under them. */
export function noteChatUser(userId: number | string, chatId: string): void {
  writeText(KNOWN + userId, chatId)
  // Whoever is back may have written something since, and it wasn't deleted in time.
  removeStorage(LEFT + chatId)
}

/** Whether the sign-out would lose a message that the chat hasn't sent yet. */
export async function hasUnsentMessages(userId: number | string): Promise<boolean> {
  const chatId = readText(KNOWN + userId)
  return Boolean(chatId) && (await import('ostrel')).hasUnsentMessages(chatId!)
}

/** Whoever signs out leaves no messages to the next one here. The chat lets go of them only with its page. */
export function leaveMessages(userId: number | string): void {
  const chatId = readText(KNOWN + userId)
  if (!chatId) return
  writeText(LEFT + chatId, chatId)
  removeStorage(KNOWN + userId)
}

/** For the sign-in page, which comes next. */
export async function deleteLeftMessages(): Promise<void> {
  const left = readTexts(LEFT)
  if (!left.length) return
  const { forgetUser } = await import('ostrel')
  for (const chatId of left) {
    await forgetUser(chatId)
    removeStorage(LEFT + chatId)
  }
}
