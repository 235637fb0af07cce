/**
 * Keeps one element and one timer for the page, both reused by later calls.
 */
const SHOWN_MS = 3000

let toast: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** Shows a text, already translated, in the page's one toast. */
export function actionToast(text: string): void {
  if (!text) return
  // True the first time and again after the timer has removed the element.
  if (!toast?.isConnected) {
    toast = document.createElement('div')
    toast.className = 'osl-action-toast'
    toast.setAttribute('role', 'status')
    toast.setAttribute('aria-live', 'polite')
    document.body.append(toast)
  }
  toast.textContent = text
  // Otherwise the previous text's timer would cut this one short.
  clearTimeout(timer)
  timer = setTimeout(() => toast?.remove(), SHOWN_MS)
}
