import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'
import { retype } from '@/utils/halfWidth'
import { accepted, type ScanTip } from './scan'

/** Writes a scanned code into the field that had the focus. */
export type FillField = (code: string) => ScanTip

/** Characters typed without a pause. */
interface Burst {
  /** What of it came before the focus moved on, as when a page changes. */
  earlier?: Burst
  field?: HTMLInputElement
  /** What the field held, and what was selected of it. */
  before: string
  selection: [start: number, end: number]
  /** The characters that went to no field. */
  loose: string
  begin: number
  last: number
}

/** In milliseconds for each character, the last key included: nobody's fingers keep that up. */
const SCAN_PACE = 30
/** It ends what was typed in one go. Radio links let a character wait now and then; a hand takes longer to scan. */
const PAUSE = 150
/** What stands in the box for longer was left there, and is no part of the next code. */
const REST = 1000

/**
 * Hand-held scanners type a code and then Enter or Tab, wherever the focus may be on the page around the scan box. The
 * field gets back what it held and the code is delivered. An empty text field may still get the code by `fill`, when it
 * turns out to be neither a material's nor a location's.
 */
export function useScanKeys(
  box: Readonly<Ref<HTMLElement | null>>,
  deliver: (code: string, fill?: FillField) => void,
): void {
  let burst: Burst | undefined

  function onKey(event: KeyboardEvent) {
    const { key, code, timeStamp } = event
    if (key === 'Shift' || code.startsWith('Shift')) return
    if (key === 'Tab' || isEnter(event)) return end(event)
    // Input methods and some phones hide which key it was.
    const isCharacter = key.length === 1 || event.keyCode === 229
    const isShortcut = event.ctrlKey || event.metaKey || event.altKey
    if (!isCharacter || isShortcut || event.repeat || isLongText(event.target)) {
      burst = undefined
      return
    }
    const field = textFieldOf(event.target)
    const pause = box.value?.contains(field ?? null) ? REST : PAUSE
    const earlier = burst && timeStamp - burst.last <= pause ? burst : undefined
    if (!burst || !earlier || earlier.field !== field) burst = begin(field, timeStamp, earlier)
    burst.last = timeStamp
    if (field) return
    burst.loose += key
    // It would press the button that has the focus, or scroll the page.
    if (key === ' ' && burst.loose.length > 1) event.preventDefault()
  }

  function end(event: KeyboardEvent) {
    const ended = burst
    burst = undefined
    // A page that was left is kept, but no longer in the document.
    if (!ended || event.timeStamp - ended.last > PAUSE || !box.value?.isConnected) return
    const { field } = ended
    const duration = event.timeStamp - ended.begin
    // At Enter, the box itself takes what was typed there.
    const isTyped = event.isComposing || !isScanned(codeOf(ended), duration)
    if (field && box.value.contains(field) && event.key !== 'Tab' && isTyped) return
    // Other fields lie above the page, such as those of the chat.
    if (field && !box.value.parentElement!.contains(field)) return
    if (!event.isComposing) {
      if (!take(ended, duration)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    } else {
      // The input method has taken this key for itself, and the code stands only after that.
      field!.addEventListener('compositionend', () => take(ended, duration), { once: true })
    }
  }

  function take(ended: Burst, duration: number): boolean {
    const { field, before } = ended
    const code = codeOf(ended)
    if (!isScanned(code, duration)) return false
    for (let part = ended.earlier; part; part = part.earlier) if (part.field) retype(part.field, part.before)
    const role = field?.getAttribute('role')
    if (role === 'combobox') offerTo(field!, code, () => deliver(code))
    else if (!field || role === 'spinbutton' || before || box.value!.contains(field)) {
      if (field) retype(field, before)
      deliver(code)
    } else {
      retype(field, '')
      deliver(code, (unknown) => {
        retype(field, unknown)
        return accepted('mobile.common.batchN', { no: unknown })
      })
    }
    return true
  }

  useEventListener(window, 'keydown', onKey, { capture: true })
}

/** Some input methods tell only by the key's place which one it was. */
export const isEnter = ({ key, code }: KeyboardEvent): boolean =>
  key === 'Enter' || /^(Numpad)?Enter$/.test(code)

/** A tick or a button takes no text. */
const textFieldOf = (target: EventTarget | null): HTMLInputElement | undefined =>
  target instanceof HTMLInputElement && /^(text|search)$/.test(target.type) ? target : undefined

/** The scanning pages have none; it is that of the chat above them. */
const isLongText = (target: EventTarget | null): boolean =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable)

const begin = (field: HTMLInputElement | undefined, time: number, earlier?: Burst): Burst => ({
  earlier,
  field,
  before: field?.value ?? '',
  selection: [field?.selectionStart ?? 0, field?.selectionEnd ?? 0],
  loose: '',
  begin: earlier?.begin ?? time,
  last: time,
})

function codeOf({ earlier, field, before, selection: [start, end], loose }: Burst): string {
  const text = field ? field.value.slice(start, field.value.length - (before.length - end)) : loose
  return `${earlier ? codeOf(earlier) : ''}${text}`.trim()
}

/** Three digits may be a quantity from a quick hand. */
function isScanned(code: string, duration: number): boolean {
  return code.length > (/\D/.test(code) ? 2 : 3) && duration <= code.length * SCAN_PACE
}

/** A select chooses the record whose code it is; what it leaves in its search is for the page. */
function offerTo(select: HTMLInputElement, code: string, refuse: () => void): void {
  select.dispatchEvent(
    new KeyboardEvent('keydown', {
      key: 'Enter',
      code: 'Enter',
      keyCode: 13,
      bubbles: true,
      cancelable: true,
    }),
  )
  setTimeout(() => {
    if (select.value.trim() !== code) return
    retype(select, '')
    refuse()
  })
}
