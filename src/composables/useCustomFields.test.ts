/*
 * Checks how custom fields travel with a record, both through a form drawer whose options `wrap`
 * has extended and through the columns of a list. The composables run for real over a mocked API
 * module, so the tests read the outcome from its calls and from the form. `beforeEach` gives the
 * mocks their answers again, while the definitions already known live at module level and outlast
 * a test.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { isHandled } from '@/api/client'
import * as api from '@/api/system/customField'
import type { CustomFieldDef } from '@/api/system/customField'
import { message } from '@/ui'
import { deferred, mountComposable } from './testing'
import {
  clearCustomFieldCache,
  formatCustomFieldValue,
  parseCustomFieldOptions,
  useCustomFieldColumns,
  useCustomFields,
} from './useCustomFields'
import { useFormDrawer } from './useFormDrawer'

vi.mock('@/api/system/customField')

const field = (fieldKey: string, label: string, more: Partial<CustomFieldDef> = {}): CustomFieldDef => ({
  id: 1,
  bizType: 'scm_customer',
  fieldKey,
  label,
  fieldType: 'TEXT',
  ...more,
})
/**
 * The mix matters: `region` must be filled in, `vip` is required but as a BOOL falls back to
 * "false", and `memo` is neither required nor shown in a list.
 */
const definitions = [
  field('region', '区域', { required: 1, showInList: 1 }),
  field('vip', '重点', { required: 1, showInList: 1, fieldType: 'BOOL' }),
  field('memo', '说明'),
]

beforeEach(() => {
  vi.resetAllMocks()
  // Forgets only the requests, so the next use asks the API again; the definitions known by then
  // stay.
  clearCustomFieldCache()
  vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  vi.mocked(api.listCustomFields).mockResolvedValue(definitions)
  vi.mocked(api.saveCustomFieldValues).mockResolvedValue(undefined)
  vi.mocked(api.getCustomFieldValues).mockResolvedValue({ region: '华东', vip: 'false' })
})

test('choices come from lines and commas of either width', () => {
  expect(parseCustomFieldOptions({ options: '红, 蓝，绿\n黄,' })).toEqual(['红', '蓝', '绿', '黄'])
  expect(parseCustomFieldOptions({})).toEqual([])
})

// An unanswered BOOL stays blank instead of reading as "no", and the text "0" is not taken for
// empty.
test.each([
  ['BOOL', 'true', '是'],
  ['BOOL', 'false', '否'],
  ['BOOL', '', ''],
  ['NUMBER', '0', '0'],
  ['TEXT', null, ''],
] as const)('a %s value %s shows as "%s"', (fieldType, value, text) => {
  expect(formatCustomFieldValue({ fieldType }, value)).toBe(text)
})

const create = vi.fn()
const update = vi.fn()

/**
 * Without a `toPayload` of its own, the form's payload is what remains after `id` and `cf` are
 * taken out. Without a `saveRest`, the drawer gets one only while the type has fields.
 */
function mountForm(bizType = 'scm_customer') {
  return mountComposable(() => {
    const custom = useCustomFields(bizType)
    const drawer = useFormDrawer(
      custom.wrap({
        emptyForm: () => ({ id: undefined as number | undefined, name: '' }),
        fetch: async (row: { id: number }) => ({ id: row.id, name: '甲' }),
        create: create as (payload: object) => Promise<number | undefined>,
        update: update as (id: number, payload: object) => Promise<void>,
      }),
    )
    return { custom, drawer }
  }).result
}

test('a form loads the custom values with its record and saves them after it', async () => {
  const { drawer } = mountForm()
  await drawer.openEdit({ id: 12 })
  expect(drawer.form.value).toEqual({ id: 12, name: '甲', cf: { region: '华东', vip: 'false' } })
  drawer.form.value.cf!.region = '华南'
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(12, { name: '甲' })
  expect(api.saveCustomFieldValues).toHaveBeenCalledWith('scm_customer', 12, { region: '华南', vip: 'false' })
})

test('missing required fields are named, and nothing is sent', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { drawer } = mountForm()
  await drawer.openCreate()
  // The check rejects before `create` is reached. `vip` is required and empty as well, but it
  // counts as "false" and so is not named.
  const failure = await drawer.submit().catch((error: unknown) => error)
  expect(isHandled(failure)).toBe(true)
  expect(warning).toHaveBeenCalledWith('请填写区域')
  expect(create).not.toHaveBeenCalled()
  expect(drawer.open.value).toBe(true)
})

test('a required switch that was left off is saved as "no"', async () => {
  create.mockResolvedValue(41)
  const { drawer } = mountForm()
  await drawer.openCreate()
  drawer.form.value.cf!.region = '华东'
  await drawer.submit()
  expect(api.saveCustomFieldValues).toHaveBeenCalledWith('scm_customer', 41, { region: '华东', vip: 'false' })
})

test('saving again after the custom values failed does not create the record twice', async () => {
  create.mockResolvedValue(40)
  vi.mocked(api.saveCustomFieldValues).mockRejectedValueOnce(new Error('down'))
  const { drawer } = mountForm()
  await drawer.openCreate({ name: '新', cf: { region: '华东', vip: 'true' } })
  // Record 40 exists by now and only its values are missing, so the next submit has to update it.
  await expect(drawer.submit()).rejects.toThrow('down')
  await drawer.submit()
  expect(create).toHaveBeenCalledTimes(1)
  expect(update).toHaveBeenCalledWith(40, { name: '新' })
  expect(api.saveCustomFieldValues).toHaveBeenCalledTimes(2)
  await drawer.openCreate({ name: '另一个', cf: { region: '华东', vip: 'true' } })
  await drawer.submit()
  expect(create).toHaveBeenCalledTimes(2)
})

test('values that could not be read stay as they are stored, and can be edited at the next opening', async () => {
  vi.mocked(api.getCustomFieldValues).mockRejectedValueOnce(new Error('down'))
  const { drawer } = mountForm()
  await drawer.openEdit({ id: 12 })
  // `null` instead of `{}` marks the values as unread: the required check and the save both skip
  // them, so an empty set can't replace what is stored.
  expect(drawer.form.value.cf).toBeNull()
  drawer.form.value.name = '乙'
  // They can be read again before the save, which is no change by a colleague.
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(12, { name: '乙' })
  expect([drawer.open.value, vi.mocked(api.saveCustomFieldValues).mock.calls]).toEqual([false, []])

  await drawer.openEdit({ id: 12 })
  expect(drawer.form.value.cf).toEqual({ region: '华东', vip: 'false' })
  // Queued after the opening, so it hits the reading that precedes the save. These values had been
  // read once, so the error is passed on and no update goes out.
  vi.mocked(api.getCustomFieldValues).mockRejectedValueOnce(new Error('down'))
  await expect(drawer.submit()).rejects.toThrow('down')
  expect(update).toHaveBeenCalledTimes(1)
})

test('a kind of record without custom fields sends no values and shows no columns', async () => {
  vi.mocked(api.listCustomFields).mockRejectedValue(new Error('down'))
  create.mockResolvedValue(1)
  // Needs a type of its own: `scm_customer` would keep the fields known from earlier tests even
  // though the request fails.
  const { drawer } = mountForm('wms_material')
  await drawer.openCreate()
  await drawer.submit()
  const { columns } = mountComposable(() =>
    useCustomFieldColumns('wms_material', shallowRef([{ id: 1 }])),
  ).result
  await flushPromises()
  expect(columns.value).toEqual([])
  expect(api.saveCustomFieldValues).not.toHaveBeenCalled()
  expect(api.batchCustomFieldValues).not.toHaveBeenCalled()
  // The failure is caught and its promise kept, so the form, its opening and the columns share one
  // request.
  expect(api.listCustomFields).toHaveBeenCalledTimes(1)
})

test('a list shows the values of its newest rows', async () => {
  const slow = deferred<Record<string, api.CustomFieldValues>>()
  vi.mocked(api.batchCustomFieldValues)
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValue({ 2: { region: '华北', vip: 'true' } })
  const rows = shallowRef<{ id: number }[]>([{ id: 1 }])
  const { columns, cell } = mountComposable(() => useCustomFieldColumns('scm_customer', rows)).result
  await flushPromises()
  expect(columns.value.map(({ key, title }) => [key, title])).toEqual([
    ['cf:region', '区域'],
    ['cf:vip', '重点'],
  ])
  rows.value = [{ id: 2 }]
  await flushPromises()
  // The reply for row 1 comes last. The watcher's cleanup has marked it as outdated; otherwise it
  // would replace the values of row 2 and leave its cells blank.
  slow.resolve({ 1: { region: '旧' } })
  await flushPromises()
  expect(columns.value.map((column) => cell({ id: 2 }, column))).toEqual(['华北', '是'])
  expect(cell({ id: 1 }, columns.value[0]!)).toBe('')
})

test('a window that stays open for days learns of a new field at the next opening of a form', async () => {
  // The age of the definitions is measured by `performance.now()`, so faking that alone is enough,
  // and `flushPromises` keeps working on real timers.
  vi.useFakeTimers({ toFake: ['performance'] })
  const { custom, drawer } = mountForm()
  await drawer.openCreate()
  vi.mocked(api.listCustomFields).mockResolvedValue([...definitions, field('mark', '唛头')])
  // A day makes the definitions old, but age alone sends no request: the count stays at 3 until
  // the next opening asks.
  vi.advanceTimersByTime(24 * 3600_000)
  await flushPromises()
  expect(custom.fields.value).toHaveLength(3)
  await drawer.openCreate()
  await flushPromises()
  expect(custom.fields.value).toHaveLength(4)
  vi.useRealTimers()
})
