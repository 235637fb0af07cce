import { useDropZone } from '@vueuse/core'
import type { MaybeRefOrGetter, Ref } from 'vue'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'

/** Tells whether files hover over the element, and hands over those that are dropped. */
export function useFileDrop(
  zone: MaybeRefOrGetter<HTMLElement | null>,
  take: (files: File[]) => void,
): Readonly<Ref<boolean>> {
  return useDropZone(zone, {
    checkValidity: (items) => [...items].some(({ kind }) => kind === 'file'),
    onDrop(_, { dataTransfer }) {
      const items = [...(dataTransfer?.items ?? [])]
      // A folder comes as a file that can't be read.
      const files = items.filter((item) => !item.webkitGetAsEntry()?.isDirectory)
      if (files.length < items.length) message.warning(translate('cloud.foldersNotUploaded'))
      take(files.flatMap((item) => item.getAsFile() ?? []))
    },
  }).isOverDropZone
}
