import { isExactId, markHandled, showRequestError } from '@/api/client'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { nameOf } from '@/utils/recordName'
import { copyOf } from '@/utils/sameContent'
import { hasMovedOn, latest, noteSource, readAgain, statusOf } from '@/utils/stored'
import { trimTexts } from '@/utils/texts'

export type RecordId = string | number

/** How a form gets its values from a record. */
export interface RecordOptions<Form extends object, Row extends object> {
  /** A fresh form with the page's defaults. */
  emptyForm: () => Form
  /** The field that names a record, where that isn't `id`. */
  key?: string
  /**
   * Asks for the whole record, once more before it is saved; in a dialog that decides, for what the row doesn't tell. Without it,
   * the row itself is edited, as its page has read it.
   */
  fetch?: (row: Row) => Promise<object>
  /** What the form shows of such a row, where that differs from its fields. */
  toForm?: (row: Row) => object
  /**
   * For a dialog that approves, pays, accepts or carries on the record, and opens by `openEdit`: all that a colleague has
   * changed about it must be seen first, in a detail all that this shows. The form shows nothing of it but what `toForm` says.
   */
  decides?: true
  /** Whether the record itself is saved, which takes an id. */
  update?: unknown
}

/** An existing record that stands in a form. */
export interface StoredRecord<Form> {
  /** Asks for it where the row isn't enough. */
  open: () => Promise<void>
  /** The form's values, by default as far as has been read what is stored now; nothing once it is gone. */
  values: (now?: object) => Form | undefined
  /** The row, or what was asked for in its place. */
  record: () => object
}

export function storedRecord<Form extends object, Row extends object>(
  row: Row,
  options: RecordOptions<Form, Row>,
): StoredRecord<Form> {
  const { key = 'id', fetch, decides, update } = options
  // A dialog that decides asks for something of its own.
  const { toForm = (record: Row) => (decides && !fetch ? {} : record) } = options
  const idOf = (record: object) => (record as Record<string, RecordId | null | undefined>)[key]
  // After midnight there are others.
  const defaults = options.emptyForm()
  let record: object = row

  async function open(): Promise<void> {
    if (fetch) record = await fetched(row, fetch)
  }

  function values(now = latest(record)): Form | undefined {
    const id = (now && idOf(now)) ?? idOf(row)
    if (!now || (id == null && update) || !isExactId(id)) return undefined
    // Without the row, what it doesn't tell is about nothing.
    const isBesideRow = decides && fetch && idOf(now) == null
    if (isBesideRow && !latest(row)) return undefined
    const whole = decides && fetch ? { ...latest(row), ...now } : now
    const fields = withoutServerFields(toForm(whole as Row))
    const filled = copyOf({ ...defaults, ...fields, ...(id != null && { [key]: id }) } as Form)
    // The save takes these blanks off, which must not count as the user's change.
    trimTexts(filled)
    return filled
  }

  return { open, values, record: () => record }
}

/** A document whose status has changed may take no more changes: its page shows how it stands, and offers what can be done. */
export async function isAsOffered(row: object, record?: object): Promise<boolean> {
  const isSame = () => !hasMovedOn(statusOf(latest(row)), statusOf(record))
  if (isSame()) return true
  await readAgain([row])
  // Lists may have their own word for it.
  if (!isSame()) return true
  tellHandled(row)
  return false
}

export function tellHandled(record: object): void {
  const name = nameOf(latest(record) ?? record) ?? translate('common.msg.thisRecord')
  message.warning(translate('common.msg.statusChanged', { name }))
}

/** What was asked for can be asked for again, like what a page has read. */
async function fetched<Row>(row: Row, fetch: (row: Row) => Promise<object>): Promise<object> {
  // Its parts may be those of the row.
  const given = copyOf(await fetch(row))
  let now = given
  async function renew() {
    now = await fetch(row)
    return true
  }
  noteSource(given, { renew, now: () => now })
  return given
}

/** The request itself succeeded, so nobody has told the user yet. */
export function failToLoad(): Promise<never> {
  showRequestError(translate('common.msg.loadFailed'))
  return markHandled(new Error('The record is missing or has no key'))
}

function withoutServerFields(record: object): object {
  const {
    createTime: _created,
    updateTime: _updated,
    children: _children,
    ...fields
  } = record as Record<string, unknown>
  return fields
}

export function withoutId(record: object): object {
  const { id: _id, ...fields } = withoutServerFields(record) as Record<string, unknown>
  return fields
}
