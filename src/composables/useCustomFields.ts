import { computed, shallowReactive, shallowRef, watch, type ComputedRef, type Ref } from 'vue'
import { markHandled } from '@/api/client'
import {
  batchCustomFieldValues,
  getCustomFieldValues,
  listCustomFields,
  saveCustomFieldValues,
  type CustomFieldDef,
  type CustomFieldValues,
} from '@/api/system/customField'
import { CustomFieldType } from '@/enums'
import { message } from '@/ui'
import { SETTINGS_HOLD } from '@/utils/cache'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { translate } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { withoutId, type RecordId } from './storedRecord'
import type { FormDrawerOptions } from './useFormDrawer'
import type { TableColumn } from './useTable'

/** Null for values that could not be read: nobody sees, compares or saves them. */
type FormValues = CustomFieldValues | null
type WithCustomFields<Form> = Form & { cf: FormValues }
interface PayloadWithCustomFields<Payload> {
  payload: Payload
  cf: FormValues
}
/** The record is read with its values, so the form can't be filled from a row of the list. */
type RecordForm<Form extends object, Row extends object, Payload, Id extends RecordId> = FormDrawerOptions<
  Form,
  Row,
  Payload,
  Id
> & { fetch: (row: Row) => Promise<object> }

export interface CustomFields {
  fields: Readonly<Ref<CustomFieldDef[]>>
  /** Lets a form load, check and save the custom values with its record. */
  wrap: <Form extends object, Row extends object, Payload, Id extends RecordId>(
    options: RecordForm<Form, Row, Payload, Id>,
  ) => FormDrawerOptions<WithCustomFields<Form>, Row, PayloadWithCustomFields<Payload>, Id> & {
    update: object
  }
}

/** The fields that an administrator has added to a kind of record. */
export function useCustomFields(bizType: string): CustomFields {
  const fields = computed(() => known[bizType] ?? [])
  let ready = definitionsOf(bizType)

  /** Who leaves a required switch off has answered "no". */
  function withSwitches(given: CustomFieldValues): CustomFieldValues {
    const switches = fields.value.filter(
      ({ required, fieldType }) => required === 1 && fieldType === CustomFieldType.BOOL,
    )
    return {
      ...given,
      ...Object.fromEntries(switches.map(({ fieldKey }) => [fieldKey, given[fieldKey] || 'false'])),
    }
  }

  async function checkRequired(given: FormValues): Promise<void> {
    await ready
    if (!given) return
    const names = fields.value
      .filter(({ required, fieldKey }) => required === 1 && isEmpty(withSwitches(given)[fieldKey]))
      .map(({ label }) => label)
      .join(translate('components.excel.listSep'))
    if (!names) return
    message.warning(translate('components.customFields.required', { names }))
    await markHandled(new Error('custom field required'))
  }

  function wrap<Form extends object, Row extends object, Payload, Id extends RecordId>(
    options: RecordForm<Form, Row, Payload, Id>,
  ): FormDrawerOptions<WithCustomFields<Form>, Row, PayloadWithCustomFields<Payload>, Id> & {
    update: object
  } {
    const idOfRow = (row: Row | null) =>
      (row as Record<string, RecordId | undefined> | null)?.[options.key ?? 'id']
    let opened: { id?: RecordId; isRead?: boolean } = {}

    async function saveRest(id: Id, { payload, cf }: PayloadWithCustomFields<Payload>): Promise<void> {
      await options.saveRest?.(id, payload)
      if (cf && fields.value.length) await saveCustomFieldValues(bizType, id, withSwitches(cf))
    }

    /** The form reads its record again before it saves. What it could not read at its opening has no part in that. */
    async function readValues(id: RecordId): Promise<FormValues> {
      const values = await getCustomFieldValues(bizType, id).catch((error: unknown) => {
        if (opened.id === id && opened.isRead) throw error
        return undefined
      })
      if (opened.id === id) opened.isRead ??= values !== undefined
      return opened.isRead ? (values ?? {}) : null
    }

    return {
      ...options,
      emptyForm: () => ({ ...options.emptyForm(), cf: {} }),
      beforeOpen: (row) => {
        opened = { id: idOfRow(row) }
        ready = definitionsOf(bizType)
        return options.beforeOpen?.(row)
      },
      fetch: async (row) => {
        const id = idOfRow(row)
        const [record, cf] = await Promise.all([options.fetch(row), id == null ? {} : readValues(id)])
        return record && { ...record, cf }
      },
      toPayload: ({ cf, ...form }) => ({
        payload: options.toPayload
          ? options.toPayload(form as unknown as Form)
          : (withoutId(form) as Payload),
        cf,
      }),
      create: async ({ payload, cf }) => {
        await checkRequired(cf)
        return options.create?.(payload)
      },
      update: async (id, { payload, cf }) => {
        await checkRequired(cf)
        return options.update?.(id, payload)
      },
      get saveRest() {
        return options.saveRest || fields.value.length ? saveRest : undefined
      },
    }
  }

  return { fields, wrap }
}

export interface CustomFieldColumns {
  columns: ComputedRef<TableColumn[]>
  cell: (row: object, column: TableColumn) => string
}

/** The custom fields that a list shows, and what its cells say. */
export function useCustomFieldColumns(
  bizType: string,
  rows: Readonly<Ref<readonly object[]>>,
): CustomFieldColumns {
  const valuesById = shallowRef<Record<string, CustomFieldValues>>({})
  const columns = computed(() =>
    (known[bizType] ?? [])
      .filter(({ showInList }) => showInList === 1)
      .map((custom): TableColumn => {
        return { title: custom.label, key: `cf:${custom.fieldKey}`, width: 120, ellipsis: true, custom }
      }),
  )

  watch(rows, () => void definitionsOf(bizType), { immediate: true })
  // Every load of the list counts, even one with the same rows: their values may have been edited.
  watch(
    [columns, rows],
    async ([shown, records], _, onCleanup) => {
      const ids = records.map(idOf).filter((id) => id != null)
      if (!shown.length || !ids.length) return
      let current = true
      onCleanup(() => (current = false))
      const loaded = await batchCustomFieldValues(bizType, ids).catch(() => null)
      if (current) valuesById.value = loaded ?? {}
    },
    { immediate: true },
  )

  return {
    columns,
    cell(row, { custom }) {
      return custom
        ? formatCustomFieldValue(custom, valuesById.value[String(idOf(row))]?.[custom.fieldKey])
        : ''
    },
  }
}

const idOf = (row: object) => (row as { id?: RecordId | null }).id

const definitions = new Map<string, Promise<unknown>>()
/** By `performance.now()`. */
const askedAt = new Map<string, number>()
const known = shallowReactive<Record<string, CustomFieldDef[]>>({})

/** Without an answer, a type keeps what is known of it until a retry or the next asking; the failure has been shown. */
function loadDefinitions(bizType: string): Promise<unknown> {
  const loading = listCustomFields(bizType)
    .catch(() => undefined)
    .then((list) => {
      if (definitions.get(bizType) !== loading) return definitions.get(bizType)
      if (!known[bizType] || (list && !isSameContent(known[bizType], list))) known[bizType] = list ?? []
      if (!list) noteFailedLoad(owner, () => loadDefinitions(bizType))
    })
  const owner = `custom fields ${bizType}`
  forgetFailedLoad(owner)
  definitions.set(bizType, loading)
  askedAt.set(bizType, performance.now())
  return loading
}

/** Asked for at each opening of a form and each load of a list, which then have what administrators have changed since. */
function definitionsOf(bizType: string): Promise<unknown> {
  const isOld = performance.now() - (askedAt.get(bizType) ?? 0) > SETTINGS_HOLD
  return (!isOld && definitions.get(bizType)) || loadDefinitions(bizType)
}

export function clearCustomFieldCache(): void {
  definitions.clear()
}

const isEmpty = (value: string | null | undefined) => value == null || value === ''

/** The choices of a SELECT field: one a line, or separated by commas of either width. */
export function parseCustomFieldOptions({ options }: Pick<CustomFieldDef, 'options'>): string[] {
  return (options ?? '')
    .split(/[,，\r\n]/)
    .map((option) => option.trim())
    .filter(Boolean)
}

export function formatCustomFieldValue(
  { fieldType }: Pick<CustomFieldDef, 'fieldType'>,
  value: string | null | undefined,
): string {
  if (value == null || value === '') return ''
  if (fieldType !== CustomFieldType.BOOL) return value
  return translate(value === 'true' ? 'common.status.yes' : 'common.status.no')
}
