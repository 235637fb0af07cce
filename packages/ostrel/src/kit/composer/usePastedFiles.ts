import { onBeforeUnmount, shallowRef } from 'vue'
import { sendFeatureOf } from '../../policy'
import { worded } from '../presentation/wording'
import { fileMimeType } from '../services/attachments'
import { actionToast } from '../services/toast'
import type { Composer } from './composerContext'

export interface PastedAttachment {
  id: number
  file: File
  preview?: string
}

const LARGEST_FILE = 100 * 1024 * 1024

/** Files from the clipboard, which wait above the text until the user sends. */
export function usePastedFiles(composer: Composer) {
  const entries = shallowRef<PastedAttachment[]>([])
  let lastId = 0

  onBeforeUnmount(discard)
  return { entries, onPaste, remove, discard }

  function onPaste(event: ClipboardEvent) {
    const { clipboardData } = event
    if (!clipboardData || composer.sending.value || !composer.enabled('pasteAttachment')) return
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

  function add(pasted: File) {
    const id = ++lastId
    const file = pasted.name ? pasted : named(pasted, id)
    // Opened in a tab of its own, the address of an SVG picture would run its scripts on our origin.
    const isPicture = /^image\/(?!svg)/.test(fileMimeType(file))
    entries.value = [
      ...entries.value,
      { id, file, preview: isPicture ? URL.createObjectURL(file) : undefined },
    ]
  }

  function remove(entry: PastedAttachment) {
    if (entry.preview) URL.revokeObjectURL(entry.preview)
    entries.value = entries.value.filter(({ id }) => id !== entry.id)
  }

  function discard() {
    entries.value.forEach(remove)
  }
}

function named(file: File, id: number): File {
  const extension = /^(?:image|video)\/(.+)/.exec(file.type)?.[1]?.replace('jpeg', 'jpg') ?? 'bin'
  return new File([file], `粘贴附件-${Date.now()}-${id}.${extension}`, {
    type: file.type || 'application/octet-stream',
  })
}
