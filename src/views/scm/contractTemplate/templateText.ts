/*
 * Checks contract templates and inserts variables into their texts, where a variable is written as
 * {{key}}. The variable items is special: it may stand once, in the content, alone on its line.
 * templateFault finds breaches of these rules in a finished template through textFault, while
 * insertVariable avoids them by moving the cursor, adding line breaks or refusing. Both share the
 * limits in MAX_LENGTH, and insertVariable changes the template it is given.
 */
import type { ContractTemplateCatalog, ContractTemplateFields } from '@/api/scm/contractTemplate'
import { translate } from '@/utils/i18n'

export const MAX_LENGTH = { name: 100, title: 200, content: 30_000, footer: 2000 }
const TEXT_FIELDS = ['title', 'content', 'footer'] as const
/**
 * The global flag is needed by matchAll, and makes replace remove all matches. With test it would
 * carry a position from one call to the next, so insertVariable has a pattern of its own.
 */
const PLACEHOLDER = /\{\{\s*([A-Za-z][A-Za-z0-9]*)\s*\}\}/g

export type TextField = (typeof TEXT_FIELDS)[number]

/** Where the next variable goes; without a range, to the end of the text. */
export interface Cursor {
  field: TextField
  /**
   * Equal ends mark a position; a longer range is a selection that the variable replaces.
   */
  range?: [start: number, end: number]
}

/** What is saved of a template, always in the same order. */
export function savedFields(template: ContractTemplateFields): ContractTemplateFields {
  const { name, kind, theme, title, content, footer, fontSize, margin, enabled } = template
  return { name, kind, theme, title, content, footer: footer ?? '', fontSize, margin, enabled }
}

/** The first thing that is wrong with a template, or nothing. */
export function templateFault(
  template: ContractTemplateFields,
  variables: ContractTemplateCatalog['variables'],
): string | undefined {
  const { name, title, content, fontSize, margin } = template
  // The footer is the one text that may be empty. Blanks alone don't count as text.
  if (![name, title, content].every((text) => text.trim()) || fontSize == null || margin == null) {
    return translate('contractTemplate.required')
  }
  if (['name' as const, ...TEXT_FIELDS].some((field) => template[field].length > MAX_LENGTH[field])) {
    return translate('contractTemplate.tooLong')
  }
  const keys = variables.map(({ key }) => key)
  // The order of TEXT_FIELDS decides which fault is reported when several fields have one.
  return TEXT_FIELDS.map((field) => textFault(template[field], field, keys)).find(Boolean)
}

function textFault(text: string, field: TextField, keys: string[]): string | undefined {
  // True while items is still allowed: never in title or footer, and in the content until the
  // first one is found.
  let mayHoldItems = field === 'content'
  for (const { 0: placeholder, 1: key, index } of text.matchAll(PLACEHOLDER)) {
    if (!keys.includes(key!)) return translate('contractTemplate.unknownVariable', { key })
    if (key !== 'items') continue
    // What shares the line with the placeholder: the text since the last line break before it and
    // up to the next one after it. For "a {{items}}" this is "a ", which is a fault.
    const beside =
      text.slice(0, index).split('\n').at(-1)! + text.slice(index + placeholder.length).split('\n')[0]
    if (!mayHoldItems || beside.trim()) return translate('contractTemplate.itemsPosition')
    mayHoldItems = false
  }
  // Once the well-formed placeholders are removed, double braces that remain belong to a broken
  // one, such as {{contract-no}} with its hyphen.
  return /\{\{|\}\}/.test(text.replace(PLACEHOLDER, ''))
    ? translate('contractTemplate.malformedVariable')
    : undefined
}

/** Puts a variable into the template and answers the cursor behind it, or why it can't go there. */
export function insertVariable(
  template: ContractTemplateFields,
  key: string,
  cursor: Cursor,
): Cursor | string {
  const isItems = key === 'items'
  if (isItems && /\{\{\s*items\s*\}\}/.test(template.content))
    return translate('contractTemplate.itemsPosition')
  // The range is dropped along with the field, since it refers to another text; items then goes to
  // the end of the content.
  const { field, range }: Cursor = isItems && cursor.field !== 'content' ? { field: 'content' } : cursor
  const text = template[field]
  const [start, end] = range ?? [text.length, text.length]
  const [before, after] = [text.slice(0, start), text.slice(end)]
  // No break is needed at the start of the text or where the line has just begun.
  const breakBefore = isItems && before && !before.endsWith('\n') ? '\n' : ''
  // At the very end a break is added too, so that text typed next doesn't land beside items.
  const breakAfter = isItems && !after.startsWith('\n') ? '\n' : ''
  const head = `${before}${breakBefore}{{${key}}}${breakAfter}`
  // Measured before the assignment, with the selection already taken out, so a refusal changes
  // nothing.
  if (head.length + after.length > MAX_LENGTH[field]) return translate('contractTemplate.tooLong')
  template[field] = head + after
  // The cursor lands behind the added line break, if there is one.
  return { field, range: [head.length, head.length] }
}
