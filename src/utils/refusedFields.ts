import { shallowReactive } from 'vue'

/** The fields that hold a text which they can't take, by their outermost elements; see `useRefusal`. */
export const refusedFields = shallowReactive(new Set<Element>())

export const hasRefusal = (within: Element | null | undefined): boolean =>
  [...refusedFields].some((field) => within?.contains(field))

/** Where to mend it; of a range's two inputs, the one with the fault. */
export const refusedInput = (field: Element) =>
  field.querySelector<HTMLElement>('[aria-invalid=true]') ??
  field.querySelector<HTMLElement>('input, textarea')

/** Whether a field couldn't take a number of this line, which no filter may hide then. */
export const isRefused = (line: object): boolean => Object.values(line).some(Number.isNaN)

/** Filters hold up their search only, and nobody can mend what lies beneath a page or in another tab. */
const ELSEWHERE = '.search-form, [inert], [hidden], [style*="display: none"]'

/** Leads to the first such field below an element, for input that no form checks; answers whether there is any. */
export function showRefusal(within: Element | null | undefined): boolean {
  const refused = [...(within?.querySelectorAll('[data-refused]') ?? [])]
  const field = refused.find((each) => !each.closest(ELSEWHERE))
  field?.scrollIntoView({ block: 'nearest' })
  if (field) refusedInput(field)?.focus({ preventScroll: true })
  return Boolean(field)
}

/** The same for the dialog or page in which the pressed button stands; Safari gives a button no focus. */
export function showRefusalNearby(): boolean {
  const pressed = (window.event?.target ?? document.activeElement) as Partial<Element> | null
  return showRefusal(pressed?.closest?.('[role=dialog], .sub-page') ?? document.body)
}
