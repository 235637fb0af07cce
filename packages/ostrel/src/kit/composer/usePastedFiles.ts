import { computed, watchEffect } from 'vue'
import { FILE_BYTES } from '../../engine/limits'
import type { ImConversation } from '../../engine/recordTypes'
import { sendFeatureOf } from '../../policy'
import { isInactiveGroup } from '../presentation/conversations'
import { worded } from '../presentation/wording'
import type { MediaMetadata } from '../services/attachments'
import { actionToast } from '../services/toast'
import { uploadQueueFor } from '../services/unsent'
import type { PastedAttachment } from '../services/uploadQueue'
import type { Composer } from './composerContext'

export type PastedFiles = ReturnType<typeof usePastedFiles>

/** Files from the clipboard, which wait above the text of their conversation until the user sends. */
export function usePastedFiles(composer: Composer) {
  const files = computed(() => uploadQueueFor(composer.client.value))
  const entries = computed(() => files.value.pastedFor(composer.conversation().conversationId))

  // Like the text, they go with their group.
  watchEffect(() => isInactiveGroup(composer.conversation()) && entries.value.forEach(remove))

  return { entries, onPaste, add, remove, take }

  function onPaste(event: ClipboardEvent) {
    const { clipboardData } = event
    if (!clipboardData || composer.sending.value || !composer.enabled('pasteAttachment')) return
    // A spreadsheet's cells come with a picture of themselves, a copied file only with its name.
    if (['text/plain', 'text/html'].every((type) => clipboardData.types?.includes(type))) return
    const files = clipboardData.files?.length
      ? [...clipboardData.files]
      : [...(clipboardData.items ?? [])].flatMap((item) => (item.kind === 'file' && item.getAsFile()) || [])
    if (files.length) event.preventDefault()
    for (const file of files) {
      if (!composer.enabled(sendFeatureOf(file.type))) continue
      if (file.size <= FILE_BYTES) add(file)
      else actionToast(worded(composer.t, '{p0}超过 100 MiB 上限', file.name || composer.t('附件')))
    }
  }

  function add(file: File, metadata?: MediaMetadata) {
    const chosen = file.name ? file : named(file, entries.value.length + 1)
    files.value.choose(chosen, composer.conversation(), metadata)
  }

  function remove({ id }: PastedAttachment) {
    files.value.cancel(id)
  }

  /**
   * Gives the way to send what waits now. By the time it's used, the user may have opened another conversation; what is
   * refused goes on waiting.
   */
  function take(send: (entry: PastedAttachment, conversation: ImConversation) => boolean) {
    const conversation = composer.conversation()
    const taken = entries.value
    return () => {
      for (const entry of taken) {
        if (!files.value.pastedFor(conversation.conversationId).includes(entry)) continue
        if (!send(entry, conversation)) return
        remove(entry)
      }
    }
  }
}

function named(file: File, id: number): File {
  const extension = /^(?:image|video)\/(.+)/.exec(file.type)?.[1]?.replace('jpeg', 'jpg') ?? 'bin'
  return new File([file], `粘贴附件-${Date.now()}-${id}.${extension}`, {
    type: file.type || 'application/octet-stream',
  })
}
