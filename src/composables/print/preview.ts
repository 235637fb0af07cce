/*
 * Holds the state of the shared PDF preview and owns its blob URL, which is revoked before another
 * PDF replaces it; releasing leaves `open` as it is.
 */
import { reactive } from 'vue'

/** The one print preview of the application. */
export const printPreview = reactive({ open: false, url: '', title: '' })

export function openPrintPreview(pdf: Blob, title: string): void {
  releasePrintPreview()
  Object.assign(printPreview, { open: true, url: URL.createObjectURL(pdf), title })
}

export function releasePrintPreview(): void {
  if (printPreview.url) URL.revokeObjectURL(printPreview.url)
  // Cleared so that a second release doesn't revoke the same URL again.
  printPreview.url = ''
}
