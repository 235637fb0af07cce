import { computed, watchEffect } from 'vue'
import type { ImConversation } from '../../engine/recordTypes'
import { sendFeatureOf } from '../../policy'
import { isInactiveGroup } from '../presentation/conversations'
import { worded } from '../presentation/wording'
import { fileMimeType, type MediaMetadata } from '../services/attachments'
import { actionToast } from '../services/toast'
import type { Composer } from './composerContext'
import { draftsOf, type PastedAttachment } from './drafts'

export type PastedFiles = ReturnType<typeof usePastedFiles>

const LARGEST_FILE = 100 * 1024 * 1024

/** Files from the clipboard, which wait above the text of their conversation until the user sends. */
export function usePastedFiles(composer: Composer) {
  const store = draftsOf(composer)
  const openId = () => composer.conversation().conversationId
  const entries = computed(() => store.filesOf(openId()))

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
      if (file.size <= LARGEST_FILE) add(file)
      else actionToast(worded(composer.t, '{p0}超过 100 MiB 上限', file.name || composer.t('附件')))
    }
  }

  function add(pasted: File, metadata?: MediaMetadata) {
    const id = (entries.value.at(-1)?.id ?? 0) + 1
    const file = pasted.name ? pasted : named(pasted, id)
    // Opened in a tab of its own, the address of an SVG picture would run its scripts on our origin.
    const isPicture = /^image\/(?!svg)/.test(fileMimeType(file))
    const preview = isPicture ? URL.createObjectURL(file) : undefined
    store.addFile(openId(), { id, file, preview, metadata })
  }

  function remove(entry: PastedAttachment) {
    store.removeFile(openId(), entry)
  }

  /**
   * Gives the way to send what waits now. By the time it's used, the user may have opened another conversation; what is
   * refused goes on waiting.
   */
  function take(send: (entry: PastedAttachment, conversation: ImConversation) => boolean) {
    const conversation = composer.conversation()
    const { conversationId } = conversation
    const taken = entries.value
    return () => {
      for (const entry of taken) {
        if (!store.filesOf(conversationId).includes(entry)) continue
        if (!send(entry, conversation)) return
        store.removeFile(conversationId, entry)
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
