/*
 * Looks up a picture address in a message's content through an ordered list of field names, from
 * local previews and thumbnails to covers and general image fields.
 */
import { LOCAL_PREVIEW_KEYS, THUMBNAIL_KEYS } from '../../media/addresses'
import { type Fields, urlKeys } from '../../presentation/content'
import { firstMediaUrl } from '../../services/content'

const PREVIEW_KEYS = [
  ...LOCAL_PREVIEW_KEYS,
  ...THUMBNAIL_KEYS,
  ...urlKeys('cover'),
  'locationCover',
  'location_cover',
  ...urlKeys('image', '', 'file'),
]

/** The still picture of a video or a place. */
export function previewLink(content: Fields): string {
  return firstMediaUrl(content, PREVIEW_KEYS)
}
