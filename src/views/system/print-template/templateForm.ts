/*
 * Converts print template settings between what is stored and what the form edits. On the way in,
 * gaps are filled with defaults and the saved items are matched with those the template has now.
 * On the way out, blanks become defaults again and items carry just the choices that differ from
 * the plain ones. Items are matched by their canonical name, so an alias changes nothing about
 * which item is meant.
 */
import type { PrintTemplateItem, PrintTemplateSettings } from '@/api/system/print'
import {
  DEFAULT_PRINT_FONT_SIZE,
  DEFAULT_PRINT_MARGIN,
  DEFAULT_PRINT_THEME,
  PRINT_THEMES,
} from '@/composables/print/layout'
import type { PrintTemplate } from '@/composables/print/registry'

export const EDIT_PERM = 'sys:printTemplate:edit'

/**
 * One field, column or signature as the form edits it. The name ties it to the template, and the
 * alias is an empty string when there is none.
 */
export interface TemplateItem {
  /** The canonical print name. */
  name: string
  alias: string
  hidden: boolean
  /** Millimetres; none is automatic. */
  width?: number | null
}

/**
 * Numbers may be null because an input can be cleared; buildTemplateRecord replaces such a null by
 * its default.
 */
export interface TemplateForm {
  title: string
  orientation: 'portrait' | 'landscape'
  paper: string
  paperWidth: number | null
  paperHeight: number | null
  margin: number | null
  fontSize: number | null
  theme: string
  showCompany: boolean
  showNote: boolean
  fields: TemplateItem[]
  columns: TemplateItem[]
  signs: TemplateItem[]
}

/**
 * In millimetres. Also the size that custom paper starts from.
 */
const A4 = { width: 210, height: 297 }

export function buildTemplateForm(template: PrintTemplate, saved: PrintTemplateSettings = {}): TemplateForm {
  // The operators differ on purpose: a margin of 0 is kept by `??`, while a size of 0 or one that
  // isn't a number gives way to the default by `||`.
  return {
    title: saved.title ?? '',
    orientation: saved.orientation ?? 'portrait',
    paper: saved.paper ?? 'A4',
    paperWidth: Number(saved.paperWidth) || A4.width,
    paperHeight: Number(saved.paperHeight) || A4.height,
    margin: saved.margin ?? DEFAULT_PRINT_MARGIN,
    fontSize: saved.fontSize || DEFAULT_PRINT_FONT_SIZE,
    theme: PRINT_THEMES.find(({ value }) => value === saved.theme)?.value ?? DEFAULT_PRINT_THEME,
    showCompany: saved.showCompany !== false,
    showNote: saved.showNote !== false,
    fields: mergeTemplateItems(template.fields, saved.fields),
    columns: mergeTemplateItems(
      template.columns.map(({ title }) => title),
      saved.columns,
    ),
    signs: mergeTemplateItems(template.signs, saved.signs),
  }
}

/** The saved items that still exist, in their order, then those that have come since. */
export function mergeTemplateItems(names: string[], saved?: PrintTemplateItem[] | null): TemplateItem[] {
  // Columns are saved under a title, the others under a label. Should a name occur twice, the
  // later item wins but keeps the place of the first.
  const savedItems = new Map(saved?.map((item) => [item.label || item.title || '', item]))
  // A set keeps the order in which names first came. With A, B, C in the template and C, X, A
  // saved, X is dropped and the result is C, A, B.
  const ordered = new Set([...savedItems.keys(), ...names].filter((name) => names.includes(name)))
  return [...ordered].map((name) => {
    // An item that was not saved before has no choices, so it is shown under its own name with
    // automatic width.
    const { alias, hidden, width } = savedItems.get(name) ?? {}
    return { name, alias: alias ?? '', hidden: Boolean(hidden), width: width || null }
  })
}

export function buildTemplateRecord(form: TemplateForm): PrintTemplateSettings {
  const title = form.title.trim()
  // Fields and signatures are stored without a width; columns alone have one.
  const labelled = (item: TemplateItem) => ({ label: item.name, ...choicesOf(item) })
  // An empty title adds no key at all, and neither does the paper size unless the paper is custom.
  return {
    ...(title && { title }),
    orientation: form.orientation,
    paper: form.paper,
    ...(form.paper === 'custom' && {
      paperWidth: form.paperWidth || A4.width,
      paperHeight: form.paperHeight || A4.height,
    }),
    margin: form.margin ?? DEFAULT_PRINT_MARGIN,
    fontSize: form.fontSize || DEFAULT_PRINT_FONT_SIZE,
    theme: form.theme,
    showCompany: form.showCompany,
    showNote: form.showNote,
    fields: form.fields.map(labelled),
    columns: form.columns.map((item) => ({
      title: item.name,
      ...choicesOf(item),
      ...(item.width && { width: item.width }),
    })),
    signs: form.signs.map(labelled),
  }
}

/** Only what differs from showing the item under its own name. */
export function choicesOf({ alias, hidden }: Pick<TemplateItem, 'alias' | 'hidden'>) {
  // Spreading an empty string or false adds nothing, so a blank alias or a visible item leaves no
  // key behind.
  return { ...(alias.trim() && { alias: alias.trim() }), ...(hidden && { hidden }) }
}
