import { directoryUsers } from '../../policy'
import type { DirectoryQuery, DirectoryUser, KitClient, UIKitConfig } from './config'

/** The people to offer or, with `pick`, those the host's own picker chose; null when it was cancelled. */
export async function loadDirectoryUsers(
  config: UIKitConfig | null | undefined,
  client: KitClient,
  query: DirectoryQuery,
  pick = false,
): Promise<DirectoryUser[] | null> {
  const userId = client.getSessionSnapshot()?.userId
  if (!userId) throw new Error('directory_context_closed')
  const asked = { ...query, excludedUserIds: [...new Set([...(query.excludedUserIds ?? []), userId])] }
  const host = config?.hostDirectory
  const source = (pick && host?.pick) || host?.list
  if (host && !source) throw new Error('directory_provider_missing')

  const users = await (source
    ? source.call(host, asked)
    : client.request<DirectoryUser[]>('contacts.refresh'))
  if (config?.hostDirectory !== host || client.getSessionSnapshot()?.userId !== userId) {
    throw new Error('directory_context_closed')
  }
  // The limit is for what the host has picked; from a list the user is still to choose.
  const maxSelection = pick && host?.pick ? query.maxSelection : undefined
  return users && directoryUsers(users, { ...asked, maxSelection })
}
