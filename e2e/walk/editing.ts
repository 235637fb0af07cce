// These functions run inside the page, so each stands alone.

export interface Field {
  /** Its place among all that `FIELDS` finds. */
  index: number
  kind: 'text' | 'number' | 'tick'
  value: string
}

export const FIELDS = 'input, textarea, button[role=switch]'

/** The fields that a user would change first: of all kinds here, only the one that takes most. */
export function changeableFields(part: Element, selector: string): Field[] {
  const elsewhere = '[inert], .search-card, .filter-bar, .table-toolbar, .ant-picker, .ant-pagination'

  function kindOf(element: HTMLInputElement): Field['kind'] | undefined {
    const isTick = element.type === 'checkbox' || element.role === 'switch'
    if (element.disabled || element.closest(elsewhere) || !(isTick || element.checkVisibility()))
      return undefined
    if (isTick) return 'tick'
    if (element.readOnly || element.closest('.ant-select') || !element.type.startsWith('text'))
      return undefined
    return element.role === 'spinbutton' ? 'number' : 'text'
  }

  function rankOf(element: HTMLInputElement, kind: Field['kind']): number {
    if (kind !== 'text') return kind === 'number' ? 4 : 5
    // Lines of a document count as a whole, which would leave little to a colleague.
    if (element.closest('table')) return 3
    const isFree = element.localName === 'textarea' || /[^\x20-\x7e]/.test(element.value)
    return isFree ? 0 : 1 + Number(element.value !== '')
  }

  return [...part.querySelectorAll<HTMLInputElement>(selector)]
    .flatMap((element, index) => {
      const kind = kindOf(element)
      return kind ? [{ index, kind, value: element.value, rank: rankOf(element, kind) }] : []
    })
    .toSorted((one, other) => one.rank - other.rank)
    .filter(({ rank }, _, [first]) => rank === first!.rank)
}

/** Types into each number field what none can take, and mends it. */
export async function mistypeNumbers(part: Element): Promise<void> {
  const elsewhere = '.search-card, .filter-bar, .table-toolbar'
  const fields = [...part.querySelectorAll<HTMLInputElement>('input[role=spinbutton]:enabled')].filter(
    (field) => field.checkVisibility() && !field.closest(elsewhere),
  )
  const before = fields.map(({ value }) => value)
  const type = async (texts: string[]) => {
    fields.forEach((field, at) => {
      field.value = texts[at]!
      field.dispatchEvent(new Event('input', { bubbles: true }))
      field.dispatchEvent(new Event('blur'))
    })
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  if (!fields.length) return
  await type(fields.map(() => '12,,x'))
  await type(before)
}

/** What the buttons of rows, and the one that edits a detail, are called; the first one called `press` is pressed. */
export function formButtons(part: Element, press?: string): string[] {
  const nameOf = (button: HTMLElement) => button.innerText.replace(/\s/g, '') || button.ariaLabel || ''
  const within = (place: Element, selector: string) => [...place.querySelectorAll<HTMLElement>(selector)]
  const rows = within(part, '.ant-table-row, .record-list > li').filter((row) => row.checkVisibility())
  const buttons = [
    ...within(part, '.sub-page-extra button').filter((button) => /^(?:编辑|修改)$/.test(nameOf(button))),
    ...rows.slice(0, 10).flatMap((row) => within(row, ':is(.row-actions, .record-actions) button')),
  ].filter(
    (button) =>
      // A row's hidden buttons stand in its menu, which presses them.
      (button.checkVisibility() || button.matches('[data-spare]')) &&
      !button.matches(':disabled, .text-button-danger, .ant-btn-dangerous, [role=switch], .more-actions'),
  )
  if (press) buttons.find((button) => nameOf(button) === press)?.click()
  return [...new Set(buttons.map(nameOf))]
}

export function hasSaveButton(part: Element): boolean {
  return [...part.querySelectorAll<HTMLElement>('button.ant-btn-primary')].some(
    (button) => button.checkVisibility() && /^保\s?存/.test(button.innerText.trim()),
  )
}
