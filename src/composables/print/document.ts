/*
 * Turns a page's description of a document into the plain data of a print job, and shapes that
 * data by the saved template settings. normalizePrintDoc runs first and gives items a canonical
 * key beside the label that the user reads; applyPrintTemplate then finds, orders, renames and
 * hides them by that key. Rows and totals are keyed by canonical column names too, so a renamed or
 * moved column still finds its cells. buildSamplePrintDocument yields the same shape from a
 * registry template.
 */
import type {
  PrintJobColumn,
  PrintJobDoc,
  PrintJobRow,
  PrintTemplateItem,
  PrintTemplateSettings,
} from '@/api/system/print'
import { translate } from '@/utils/i18n'
import { localizePrintName, matchPrintName } from './names'
import type { PrintDoc, PrintSection } from './printDoc'
import { printTemplatesByKey, type PrintTemplate } from './registry'

/** Gives every item its canonical name, by which the saved template of its kind finds it. */
export function normalizePrintDoc<Row extends object>(doc: PrintDoc<Row>, type = ''): PrintJobDoc {
  // An unknown or missing kind has no template; then there are no names to match, and a label
  // without an id is its own key.
  const template = printTemplatesByKey[type]
  const columns = doc.columns ?? []
  const columnNames = template?.columns.map(({ title }) => title) ?? []
  // Totals come in by row member and go out by canonical column name: { qty: 2.5 } under the
  // column 数量 becomes { 数量: '2.5' }. A column without a key or with a null total adds no entry,
  // while a total of 0 stays as '0'.
  const totals = columns.flatMap((column) => {
    const total = column.key === undefined ? null : toText(doc.totals?.[column.key])
    return total === null ? [] : [[nameItem(column.title, column.id, columnNames).key, total]]
  })
  return {
    ...normalizeTable({ title: doc.title, columns, rows: doc.rows ?? [] }, columnNames),
    no: toText(doc.no),
    companyName: doc.companyName,
    note: toText(doc.note),
    slip: Boolean(doc.slip),
    fields: doc.fields.map(([label, value, wide, id]) => ({
      ...nameItem(label, id, template?.fields),
      value: toText(value),
      wide: Boolean(wide),
    })),
    totals: Object.fromEntries(totals),
    signs: (doc.signs ?? []).map((sign) => {
      // A bare string is a label without a signer, so value and id are undefined and the value
      // becomes null.
      const [label, value, id] = typeof sign === 'string' ? [sign] : sign
      return { ...nameItem(label, id, template?.signs), value: toText(value) }
    }),
    sections: (doc.sections ?? []).map((section) => normalizeTable(section)),
  }
}

function normalizeTable<Row extends object>({ title, columns, rows }: PrintSection<Row>, names?: string[]) {
  // nameItem's `key` overwrites the column's own, which is the row's member, so that one is kept
  // as `member` for reading the cells.
  const named = columns.map((column) => ({
    ...column,
    ...nameItem(column.title, column.id, names),
    member: column.key,
  }))
  return {
    title: localizePrintName(title),
    columns: named.map(({ key, label, align, width }): PrintJobColumn => {
      // A width of 0 or undefined is left out instead of being sent.
      return { key, title: label, right: align === 'right', ...(width && { width }) }
    }),
    rows: rows.map((row, index): PrintJobRow => {
      const cells = named.map((column) => {
        const value = column.value
          ? column.value(row, index)
          : (row as Record<string, unknown>)[column.member ?? '']
        return [column.key, toText(value)] as const
      })
      // Cells are keyed by canonical name, so the columns of a table need different keys; of two
      // alike the later cell would replace the earlier. An `id` on the column tells them apart.
      return Object.fromEntries(cells)
    }),
  }
}

/** A label that is a canonical name itself is shown translated; any other is in the user's language already. */
function nameItem(label: string, id: string | undefined, names: readonly string[] = []) {
  // The id wins without matching. Otherwise the label is looked up among the names of the kind,
  // and one that matches none becomes its own key.
  const key = id || matchPrintName(label, names)
  // In English, 计划数量 is its own key and is shown as 'Planned Qty', while 'Planned Start' has the
  // key 计划开工 and stays as the page wrote it.
  return { key, label: id || key === label ? localizePrintName(label) : label }
}

/**
 * Only null and undefined count as no value; 0, false and '' are kept as text.
 */
const toText = (value: unknown) => (value == null ? null : String(value))

/**
 * Expects a normalized document and leaves it unchanged. Rows, totals and sections pass through as
 * they are, since settings reach only the title, company, note, fields, signs and columns.
 */
export function applyPrintTemplate(
  doc: PrintJobDoc,
  settings?: PrintTemplateSettings,
  common?: Pick<PrintTemplateSettings, 'companyName'>,
): PrintJobDoc {
  // The shared company name, where it isn't empty, replaces even a name that the document brings
  // itself. The copy is shallow, so below its members are replaced or deleted, not changed in
  // place.
  const printed = { ...doc, companyName: common?.companyName || doc.companyName }
  // An uploaded design decides everything else itself.
  if (!settings || settings.jrxml) return printed
  if (settings.title) printed.title = settings.title
  if (settings.showCompany === false) printed.companyName = ''
  if (settings.showNote === false) delete printed.note
  const relabel = <Item extends { label: string }>(item: Item, { alias }: PrintTemplateItem) => ({
    ...item,
    label: alias || item.label,
  })
  printed.fields = orderBySettings(doc.fields, settings.fields, relabel)
  printed.signs = orderBySettings(doc.signs, settings.signs, relabel)
  printed.columns = orderBySettings(doc.columns, settings.columns, (column, { alias, width }) => ({
    ...column,
    title: alias || column.title,
    ...(width && { width }),
  }))
  return printed
}

/** The items that the settings name come first, in their order; what they don't know keeps its place after them. */
function orderBySettings<Item extends { key: string }>(
  items: Item[],
  entries: readonly PrintTemplateItem[] | undefined,
  apply: (item: Item, entry: PrintTemplateItem) => Item,
): Item[] {
  // Without entries there is nothing to order by, and the items are returned as they came.
  if (!entries?.length) return items
  const byKey = new Map(items.map((item) => [item.key, item]))
  const named = new Set<string>()
  const ordered: Item[] = []
  for (const entry of entries) {
    // Fields and signs are saved by `label`, columns by `title`; both hold the canonical name, not
    // the alias.
    const name = entry.label || entry.title || ''
    const item = byKey.get(name)
    // Entries for items that this document lacks are passed over, and of entries that name the
    // same item the first counts.
    if (!item || named.has(name)) continue
    // Marked before `hidden` is looked at; otherwise a hidden item would return with the unnamed
    // ones below.
    named.add(name)
    if (!entry.hidden) ordered.push(apply(item, entry))
  }
  return [...ordered, ...items.filter(({ key }) => !named.has(key))]
}

/**
 * Tested against canonical names, so it works in whatever language the user reads. 销售数量, for
 * example, matches through 数量.
 */
const NUMERIC_NAME = /数量|金额|单价|用量|已领|补料|税率/

/** Stands in for a real document while its template is being designed. */
export function buildSamplePrintDocument(template: PrintTemplate): PrintJobDoc {
  const sample = (name: string) => translate('print.sample.value', { name: localizePrintName(name) })
  const cell = (name: string, index: number) => {
    if (name === '序号') return String(index + 1)
    return NUMERIC_NAME.test(name) ? '100.00' : sample(name)
  }
  // A kind without columns, such as a slip, gets no rows.
  const rowCount = template.columns.length ? 3 : 0
  return {
    title: localizePrintName(template.name),
    no: 'NO202601010001',
    slip: template.slip,
    fields: template.fields.map((key) => ({
      key,
      label: localizePrintName(key),
      value: sample(key),
      wide: false,
    })),
    columns: template.columns.map(({ title, align }) => {
      return { key: title, title: localizePrintName(title), right: align === 'right' }
    }),
    rows: Array.from({ length: rowCount }, (_, index) =>
      Object.fromEntries(template.columns.map(({ title }) => [title, cell(title, index)])),
    ),
    totals: {},
    ...(template.note && { note: translate('print.sample.note') }),
    signs: template.signs.map((key) => {
      return { key, label: localizePrintName(key), value: translate('print.sample.person') }
    }),
    sections: [],
  }
}
