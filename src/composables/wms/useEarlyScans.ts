import { useTemplateRef, watch } from 'vue'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'

/**
 * Answers what takes the scans of a page that looks for a document and opens its sheet: those made meanwhile are for the
 * sheet, and are refused when none opens. The template has a `<scan-box ref="box">`, and the sheet is its `ref="sheet"`.
 */
export function useEarlyScans(isOpening: () => boolean, search?: (code: string) => void) {
  const box = useTemplateRef<{ show: (text: string, ok: boolean) => void }>('box')
  const sheet = useTemplateRef<{ scan: (code: string) => unknown }>('sheet')
  const early: string[] = []
  let sought = ''
  /** A page's box may have gone with the opening. */
  const refuse = (text: string) => (box.value ? box.value.show(text, false) : message.warning(text))

  watch(
    isOpening,
    (is) => {
      if (is) return
      sought = ''
      for (const code of early.splice(0)) {
        if (sheet.value) void sheet.value.scan(code)
        else refuse(translate('mobile.common.notCounted', { code }))
      }
    },
    { flush: 'post' },
  )

  return (code: string): void => {
    if (!isOpening()) search?.((sought = code))
    // Who scans the document's number again has only waited long.
    else if (code !== sought) early.push(code)
  }
}
