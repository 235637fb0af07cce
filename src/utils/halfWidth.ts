/** What stands between blanks and Chinese characters, beginning with a letter or digit: Chinese punctuation stays as it is. */
const CODES = /[#+＃＋]?[\w０-９Ａ-Ｚａ-ｚ][\w０-９Ａ-Ｚａ-ｚ./#+@－．／＿＃＋＠-]*/g
/** Fields with a reading of their own, such as those of numbers and dates, are others. */
const TEXT_FIELDS = 'input.ant-input:not([type=password]), .scan-box input'

/** Figures and dates hold no Chinese punctuation, so all that is wide in them was meant narrow. */
export const narrow = (text: string): string =>
  text.replace(/[！-～￥]/g, (wide) => wide.normalize('NFKC')).replaceAll('。', '.')

/** Chinese input methods also write letters and digits as wide as a character, which no code has. */
export const halfWidth = (text: string): string => text.replace(CODES, (code) => code.normalize('NFKC'))

/** A code, phone or serial number becomes what scanners and searches know it as; other texts stay as they were written. */
export const narrowCode = (text: string): string =>
  text.trim().replace(CODES, '') ? text : halfWidth(text).trim()

/** A typed keyword, for comparing it with texts in lower case. */
export const searchWord = (typed: string): string => halfWidth(typed).trim().toLowerCase()

/** Replaces what a field holds as if it had been typed. */
export function retype(field: HTMLInputElement, text: string): void {
  if (field.value === text) return
  field.value = text
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

/** Whoever leaves the field or presses Enter has finished writing; the page hears of either only afterwards. */
export function onWritten(element: Element | Window, finish: (field: HTMLInputElement) => void): void {
  const hear = (event: Event) => {
    const { key, isComposing, keyCode } = event as KeyboardEvent
    if (event.type === 'keydown' && (key !== 'Enter' || isComposing || keyCode === 229)) return
    if (event.target instanceof HTMLInputElement) finish(event.target)
  }
  element.addEventListener('change', hear, true)
  element.addEventListener('keydown', hear, true)
}

export function installHalfWidth(): void {
  onWritten(window, (field) => {
    if (field.matches(TEXT_FIELDS)) retype(field, narrowCode(field.value))
  })
}
