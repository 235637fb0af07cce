/*
 * Builds the favourites provider from a client's requests, with attachment files read through
 * favoriteAttachmentFile.
 */
import type { FavoritesProvider, KitClient } from '../services/config'
import { favoriteAttachmentFile, isNativeClient, type DownloadOptions } from './attachmentFile'

export function createDefaultFavoritesProvider(
  client: KitClient,
  options: DownloadOptions = {},
): FavoritesProvider {
  return {
    list: (page = 1, pageSize = 30) => client.request('favorites.list', { page, pageSize }),
    add: (messageId) => client.request('favorites.add', { messageId }),
    remove: (id) => client.request('favorites.remove', { id }),
    attachmentFile: (favorite) => favoriteAttachmentFile(client, favorite, options),
    ...(isNativeClient(client) && {
      // Present only on a native client, as judged once when the provider is created, so a caller
      // must check for the method first.
      reuploadAttachment: (favoriteId: string) =>
        client.request('favorites.reuploadAttachment', { favoriteId }),
    }),
  }
}
