import { flushPromises } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { message, modal } from '@/ui'
import { forgetShownList, noteShownList } from '@/utils/shownLists'
import { deferred, mountComposable } from './testing'
import { openPrefilled, useFormDrawer } from './useFormDrawer'

interface Form {
  id?: number
  name: string
  lines: { qty: number }[]
}
const emptyForm = (): Form => ({ name: '', lines: [] })

const create = vi.fn<(payload: object) => Promise<unknown>>(async () => 1)
const update = vi.fn<(id: number, payload: object) => Promise<unknown>>(async () => undefined)
const onSuccess = vi.fn()
let confirm: MockInstance<typeof modal.confirm>
let toast: MockInstance<typeof message.success>

beforeEach(() => {
  vi.clearAllMocks()
  confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings?.onCancel?.())
  toast = vi.spyOn(message, 'success').mockReturnValue(undefined as never)
})

function mountDrawer(
  options: Partial<Parameters<typeof useFormDrawer<Form, { id: number }, object>>[0]> = {},
) {
  return mountComposable(() =>
    useFormDrawer<Form, { id: number }, object>({ emptyForm, create, update, onSuccess, ...options }),
  )
}

function press(key: string, modifiers: KeyboardEventInit): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers })
  dispatchEvent(event)
  return event
}

test('only a form with changes asks before it closes', async () => {
  const { result: drawer } = mountDrawer()
  await drawer.openCreate({ name: '预设' })
  await drawer.close()
  expect(drawer.open.value).toBe(false)
  expect(confirm).not.toHaveBeenCalled()

  await drawer.openCreate()
  drawer.form.value.lines.push({ qty: 1 })
  expect(drawer.dirty.value).toBe(true)
  await drawer.close()
  expect(drawer.open.value).toBe(true)
  drawer.form.value.lines.pop()
  expect(drawer.dirty.value).toBe(false)

  drawer.form.value.name = '变'
  confirm.mockImplementation((settings) => settings?.onOk?.())
  await drawer.close()
  expect(drawer.open.value).toBe(false)
})

test('a prefilled form counts as unsaved, the next one does not', async () => {
  const { result: drawer } = mountDrawer()
  await openPrefilled(() => drawer.openCreate({ name: '识别结果' }))
  expect(drawer.dirty.value).toBe(true)
  await drawer.openCreate({ name: '手填' })
  expect(drawer.dirty.value).toBe(false)
})

test('editing reads the record and saves it without the fields of the server', async () => {
  const fetch = vi.fn(async ({ id }: { id: number }) => ({
    id,
    name: '甲',
    createTime: 'x',
    updateTime: 'y',
    children: [],
  }))
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 0 })
  expect(drawer.form.value).toEqual({ id: 0, name: '甲', lines: [] })
  expect(drawer.isEdit.value).toBe(true)
  drawer.form.value.name = '乙'
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(0, { name: '乙', lines: [] })
  expect(toast).toHaveBeenCalledWith('保存成功')
  expect(onSuccess).toHaveBeenCalledWith(0, undefined)
  expect(drawer.open.value).toBe(false)
})

test('a record that cannot be read closes the form again', async () => {
  const { result: drawer } = mountDrawer({ fetch: () => Promise.reject(new Error('gone')) })
  await expect(drawer.openEdit({ id: 1 })).rejects.toThrow('gone')
  expect([drawer.open.value, drawer.loading.value]).toEqual([false, false])
})

test('a record that arrives late does not replace the one opened after it', async () => {
  const slow = deferred<object>()
  const fetch = ({ id }: { id: number }) => (id === 1 ? slow.promise : Promise.resolve({ id, name: '第二' }))
  const { result: drawer } = mountDrawer({ fetch })
  const first = drawer.openEdit({ id: 1 })
  await drawer.close()
  await drawer.openEdit({ id: 2 })
  slow.resolve({ id: 1, name: '第一' })
  await first
  expect(drawer.form.value).toMatchObject({ id: 2, name: '第二' })
  expect(drawer.dirty.value).toBe(false)
})

test('saving twice quickly sends one request', async () => {
  const answer = deferred<unknown>()
  create.mockReturnValueOnce(answer.promise)
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  drawer.formRef.value = { validate: async () => undefined }
  const saves = [drawer.submit(), drawer.submit()]
  await flushPromises()
  expect(drawer.saving.value).toBe(true)
  await drawer.close()
  expect(drawer.open.value).toBe(true)
  answer.resolve(1)
  await Promise.all(saves)
  expect(create).toHaveBeenCalledTimes(1)
})

test('a failed save leaves the form open and unsaved', async () => {
  const { result: drawer } = mountDrawer({ toPayload: (form) => ({ copyOf: form.name }) })
  await drawer.openCreate()
  drawer.form.value.name = '丙'
  drawer.formRef.value = { validate: () => Promise.reject(new Error('required')) }
  await drawer.submit()
  expect(create).not.toHaveBeenCalled()

  drawer.formRef.value = null
  create.mockRejectedValueOnce(new Error('refused'))
  await expect(drawer.submit()).rejects.toThrow('refused')
  expect([drawer.open.value, drawer.saving.value, drawer.dirty.value]).toEqual([true, false, true])
  expect(toast).not.toHaveBeenCalled()
  await drawer.submit()
  expect(create).toHaveBeenLastCalledWith({ copyOf: '丙' })
})

test('Ctrl or Command with Enter saves the form on top, and nothing when none is open', async () => {
  const { result: below, wrapper } = mountDrawer()
  const createAbove = vi.fn(async () => 2)
  const { result: above } = mountDrawer({ create: createAbove })
  expect(press('Enter', { ctrlKey: true }).defaultPrevented).toBe(false)
  await below.openCreate()
  await above.openCreate()
  press('Enter', {})
  expect(press('Enter', { ctrlKey: true }).defaultPrevented).toBe(true)
  await flushPromises()
  expect([create.mock.calls.length, createAbove.mock.calls.length]).toEqual([0, 1])
  press('Enter', { metaKey: true })
  await flushPromises()
  expect(create).toHaveBeenCalledTimes(1)
  await below.openCreate()
  wrapper.unmount()
  press('Enter', { ctrlKey: true })
  await flushPromises()
  expect(create).toHaveBeenCalledTimes(1)
})

test('a form that is closing saves nothing again', async () => {
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  await drawer.submit()
  await drawer.submit()
  expect(create).toHaveBeenCalledOnce()
  expect(onSuccess.mock.calls).toEqual([[1, 1]])
})

test('a record that comes without its id is still edited', async () => {
  const { result: drawer } = mountDrawer({ fetch: async () => ({ id: null, name: '甲' }) })
  await drawer.openEdit({ id: 4 })
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(4, { name: '甲', lines: [] })
})

test('an empty answer is told as a failure', async () => {
  const error = vi.spyOn(message, 'error').mockReturnValue(undefined as never)
  const { result: drawer } = mountDrawer({ fetch: async () => null as never })
  await expect(drawer.openEdit({ id: 4 })).rejects.toMatchObject({ handled: true })
  expect(error.mock.lastCall).toMatchObject([{ content: '加载失败' }])
  expect(drawer.open.value).toBe(false)
})

test('a key that is typed into a new form does not make it an edit', async () => {
  const { result: drawer } = mountDrawer({ key: 'name', create: async () => null })
  await drawer.openCreate()
  drawer.form.value.name = 'USD'
  await drawer.submit()
  expect([update.mock.calls, onSuccess.mock.calls]).toEqual([[], [['USD', null]]])
  await drawer.openEdit({ name: 'USD' } as never)
  drawer.form.value.name = 'EUR'
  await drawer.submit()
  expect(update).toHaveBeenCalledWith('USD', { name: 'EUR', lines: [] })
})

test('a failure after the record itself was saved leaves the form on that record', async () => {
  const saveRest = vi.fn(async () => undefined).mockRejectedValueOnce(new Error('refused'))
  const { result: drawer } = mountDrawer({ check: ({ lines }) => lines.length > 0, saveRest })
  await drawer.openCreate()
  await drawer.submit()
  expect(create).not.toHaveBeenCalled()
  drawer.form.value.lines.push({ qty: 1 })
  await expect(drawer.submit()).rejects.toThrow('refused')
  await drawer.submit()
  expect([create.mock.calls.length, update.mock.lastCall?.[0]]).toEqual([1, 1])
  expect(toast).toHaveBeenCalledOnce()
})

test('a new record whose answer was lost may be stored: the list shows it, and sending it again takes a yes', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const load = vi.fn(async () => undefined)
  noteShownList(load)
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  create.mockRejectedValueOnce(new AxiosError('gone', 'ECONNABORTED', { method: 'post' } as never))
  await expect(drawer.submit()).rejects.toThrow('gone')
  expect([warning.mock.calls.length, load.mock.calls.length]).toEqual([1, 1])

  await drawer.submit()
  expect([create.mock.calls.length, confirm.mock.calls.length, drawer.open.value]).toEqual([1, 1, true])
  confirm.mockImplementation((settings) => settings.onOk?.())
  await drawer.submit()
  expect([create.mock.calls.length, drawer.open.value]).toEqual([2, false])

  await drawer.openCreate()
  await drawer.submit()
  expect(confirm).toHaveBeenCalledTimes(2)
  forgetShownList(load)
})

test('the keyboard saves no form below the dialog that it is used in', async () => {
  document.body.innerHTML =
    '<div role="dialog"><form><input></form></div><div role="dialog"><button></button></div>'
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  const nativeElement = document.querySelector('form')!
  drawer.formRef.value = { validate: async () => undefined, nativeElement }
  const pressIn = (selector: string) =>
    document
      .querySelector(selector)!
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true, bubbles: true }))
  pressIn('button')
  await flushPromises()
  expect(create).not.toHaveBeenCalled()
  pressIn('input')
  await flushPromises()
  expect(create).toHaveBeenCalledOnce()
})
