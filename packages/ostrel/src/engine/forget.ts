import { deleteDatabasesOf } from './database'
import { BrowserMediaResolver } from './media'

/** Deletes all that this browser has kept for a user: messages, pictures and files. */
export async function forgetUser(userId: string): Promise<void> {
  await Promise.all([deleteDatabasesOf(userId), new BrowserMediaResolver().clearScope(userId)])
}
