/*
 * Turns a stored favourite into a step that sends it later. The form is settled at once: a
 * reference for the host's forwarder if it yields one, otherwise a message built from the
 * favourite. Whether sending is permitted is checked when the step runs. Attachments may first be
 * uploaded again or fetched as a file, and `composer.sending` is set during those waits.
 */
import { encode } from '../../engine/json'
import { plainObject, type PlainObject } from '../../engine/values'
import { asText, parseObject } from '../presentation/content'
import { ATTACHMENT_TYPES, favoriteToMessage } from '../presentation/favorites'
import { attachmentContent, storedMetadata } from '../services/attachments'
import { reporting, type Composer } from './composerContext'
import type { Sending } from './useSending'

/** Gives the step that sends the favourite. Fails for one that cannot become a message. */
export function favoriteSender(
  composer: Composer,
  outbox: Sending,
  favorite: PlainObject,
): () => Promise<void> {
  const { config, sending } = composer
  const reference = config.value.referenceForwarder?.favoriteMessage?.(favorite)
  // Converted outside the returned step, so an error thrown here reaches the caller directly
  // instead of `reporting`.
  const message = reference ? undefined : favoriteToMessage(favorite)

  return () =>
    reporting(composer, async (isCurrent) => {
      const { favorites, showFavorites, referenceForwarder } = config.value
      if (!favorites || showFavorites === false || !composer.enabled('favoriteForward') || sending.value)
        return
      if (reference) return referenceForwarder?.send(reference, composer.conversation(), isCurrent)

      const { type, content } = message!
      if (!ATTACHMENT_TYPES.includes(type)) return outbox.sendComposed(type, content)
      const fields = parseObject(content) ?? {}
      const metadata = storedMetadata(type, fields)
      // Takes `undefined` as well, since the host may not offer `attachmentFile`. The `finally`
      // also runs on a rejection, so a failed upload doesn't leave the flag set while this step is
      // current.
      const waitFor = async <T>(answer: Promise<T> | undefined) => {
        sending.value = true
        try {
          return await answer
        } finally {
          if (isCurrent()) sending.value = false
        }
      }

      if (favorites.reuploadAttachment) {
        const answer = plainObject(await waitFor(favorites.reuploadAttachment(asText(favorite.id))))
        const file = {
          name: asText(answer.name),
          size: Number(answer.size),
          mimeType: asText(answer.mimeType),
        }
        // `waitFor` has released `sending` by now, and `sendComposed` sets it again for its own
        // request.
        return (
          isCurrent() &&
          outbox.sendComposed(type, encode(attachmentContent(type, answer.uploaded, file, metadata)))
        )
      }
      const file = await waitFor(favorites.attachmentFile?.(favorite))
      if (!isCurrent()) return
      if (file) return outbox.sendFile(file, { metadata })
      // Reached when no file was given: the stored content is sent as it stands, but needs an
      // `ossId` for that.
      if (!fields.ossId) throw new Error('该收藏类型暂不支持发送')
      return outbox.sendComposed(type, content)
    })
}
