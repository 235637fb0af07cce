/*
 * Takes a form drawer through opening, typing, closing and saving, and checks what happens when
 * answers come late, get lost or refuse, or when a colleague has saved meanwhile. Most drawers
 * come from `mountDrawer` and share the mocked requests and the spies on dialogs and toasts, which
 * are prepared again before each test; a question is cancelled unless a test answers otherwise. A
 * colleague's change is played by a `fetch` that answers differently later, or by a source
 * registered with `noteSource` whose `now` gives another object. Where such a change has to be
 * seen first, one press shows it and the next one sends.
 */
import { flushPromises } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, describe, expect, onTestFinished, test, vi, type MockInstance } from 'vitest'
import { message, modal } from '@/ui'
import { noteShown, noteSource } from '@/utils/stored'
import { deferred, mountComposable } from './testing'
import { openPrefilled, useFormDrawer } from './useFormDrawer'

interface Form {
  id?: number
  name: string
  lines: { qty: number }[]
}
const emptyForm = (): Form => ({ name: '', lines: [] })

/**
 * The answer 1 is taken as the new record's id, so `onSuccess` gets it twice: as the id and as the
 * answer.
 */
const create = vi.fn<(payload: object) => Promise<unknown>>(async () => 1)
const update = vi.fn<(id: number, payload: object) => Promise<unknown>>(async () => undefined)
const onSuccess = vi.fn()
let confirm: MockInstance<typeof modal.confirm>
let toast: MockInstance<typeof message.success>
let warning: MockInstance<typeof message.warning>

beforeEach(() => {
  // This forgets the calls but leaves implementations in place. A test that lets `confirm` answer
  // yes would pass that on, so the cancelling default is set again below.
  vi.clearAllMocks()
  confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => answered(settings.onCancel))
  warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  toast = vi.spyOn(message, 'success').mockReturnValue(undefined as never)
})

function mountDrawer(
  options: Partial<Parameters<typeof useFormDrawer<Form, { id: number }, object>>[0]> = {},
) {
  // The given options come last, so a test can replace the shared requests as well as add to them.
  return mountComposable(() =>
    useFormDrawer<Form, { id: number }, object>({ emptyForm, create, update, onSuccess, ...options }),
  )
}

type Drawer = ReturnType<typeof mountDrawer>['result']

/** What `modal.confirm` gives. */
function answered(answer?: (...args: never[]) => unknown) {
  // The button counts as pressed before `confirm` returns, so no test has to wait for a user.
  // Without an answer the question stays open.
  answer?.()
  return () => undefined
}

function press(key: string, modifiers: KeyboardEventInit): KeyboardEvent {
  // Without `cancelable`, `preventDefault` would have no effect, and `defaultPrevented` couldn't
  // tell whether a drawer has taken the key.
  const event = new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers })
  dispatchEvent(event)
  return event
}

test('only a form with changes asks before it closes', async () => {
  const { result: drawer } = mountDrawer()
  // Preset values are the state that changes are measured by, so closing right away asks nothing.
  await drawer.openCreate({ name: '预设' })
  await drawer.close()
  expect(drawer.open.value).toBe(false)
  expect(confirm).not.toHaveBeenCalled()

  await drawer.openCreate()
  drawer.form.value.lines.push({ qty: 1 })
  expect(drawer.dirty.value).toBe(true)
  await drawer.close()
  expect(drawer.open.value).toBe(true)
  // Taking the line out again makes the form clean: its content is compared, and having been
  // touched doesn't count.
  drawer.form.value.lines.pop()
  expect(drawer.dirty.value).toBe(false)

  drawer.form.value.name = '变'
  confirm.mockImplementation((settings) => answered(settings.onOk))
  await drawer.close()
  expect(drawer.open.value).toBe(false)
})

test('a prefilled form counts as unsaved, the next one does not', async () => {
  const { result: drawer } = mountDrawer()
  // The same kind of preset counts as input when it is opened through `openPrefilled`. That holds
  // for this one opening, as the next `openCreate` shows.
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
  // The id 0 is a real id. A check for a truthy id would take this for a new record and call
  // `create`.
  await drawer.openEdit({ id: 0 })
  // `lines` is missing in the answer and comes from `emptyForm`; the times and `children`, which
  // the empty form doesn't have, are left out.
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
  // The caller gets the error of the reading, and the drawer neither stays open with an empty form
  // nor goes on loading.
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
  // Record 1 answers after record 2 is in the form. Its values must be dropped, and they must not
  // change what `dirty` is measured by either.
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
  // Both calls start before the validation of the first has ended, so the second must be turned
  // away by something that is set before any waiting.
  const saves = [drawer.submit(), drawer.submit()]
  await flushPromises()
  expect(drawer.saving.value).toBe(true)
  await drawer.close()
  // While the request is on its way, `close` leaves the drawer open.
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
  // A failed validation ends `submit` quietly, while a refused request further down rejects it.
  await drawer.submit()
  expect(create).not.toHaveBeenCalled()

  // Without a form component there is nothing to validate, and the save goes on to the request.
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
  // Both drawers are open, and the key reaches only the one opened last. Its save closes it, so
  // the next press, with Command, saves the one below.
  expect([create.mock.calls.length, createAbove.mock.calls.length]).toEqual([0, 1])
  press('Enter', { metaKey: true })
  await flushPromises()
  expect(create).toHaveBeenCalledTimes(1)
  await below.openCreate()
  // The drawer is still open when its component goes. Its key handling must end with it, or the
  // press below would send a second request.
  wrapper.unmount()
  press('Enter', { ctrlKey: true })
  await flushPromises()
  expect(create).toHaveBeenCalledTimes(1)
})

test('a form that is closing saves nothing again', async () => {
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  await drawer.submit()
  // The drawer has closed after the first save, but its form still holds the values. A second
  // press during the closing must not create the record again.
  await drawer.submit()
  expect(create).toHaveBeenCalledOnce()
  expect(onSuccess.mock.calls).toEqual([[1, 1]])
})

test('a record that comes without its id is still edited', async () => {
  // The null must not replace the id that the drawer was opened with, or the save would have no
  // record to update.
  const { result: drawer } = mountDrawer({ fetch: async () => ({ id: null, name: '甲' }) })
  await drawer.openEdit({ id: 4 })
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(4, { name: '甲', lines: [] })
})

test('an empty answer is told as a failure', async () => {
  const error = vi.spyOn(message, 'error').mockReturnValue(undefined as never)
  const { result: drawer } = mountDrawer({ fetch: async () => null as never })
  // The failure has been shown by then, and `handled` says so to whoever catches the error.
  await expect(drawer.openEdit({ id: 4 })).rejects.toMatchObject({ handled: true })
  expect(error.mock.lastCall).toMatchObject([{ content: '加载失败' }])
  expect(drawer.open.value).toBe(false)
})

test('a key that is typed into a new form does not make it an edit', async () => {
  const { result: drawer } = mountDrawer({ key: 'name', create: async () => null })
  await drawer.openCreate()
  drawer.form.value.name = 'USD'
  await drawer.submit()
  // The form's key is a field that the user types. It doesn't turn the new record into an edit,
  // and since the answer names no id, `onSuccess` gets the typed 'USD'.
  expect([update.mock.calls, onSuccess.mock.calls]).toEqual([[], [['USD', null]]])
  await drawer.openEdit({ name: 'USD' } as never)
  drawer.form.value.name = 'EUR'
  await drawer.submit()
  // The update goes to the key that the record was opened with, and the new key travels in the
  // payload. Taking the key from the form would address 'EUR', which isn't stored yet.
  expect(update).toHaveBeenCalledWith('USD', { name: 'EUR', lines: [] })
})

test('a failure after the record itself was saved leaves the form on that record', async () => {
  const saveRest = vi.fn(async () => undefined).mockRejectedValueOnce(new Error('refused'))
  const { result: drawer } = mountDrawer({ check: ({ lines }) => lines.length > 0, saveRest })
  await drawer.openCreate()
  // `check` wants at least one line, so nothing is sent yet.
  await drawer.submit()
  expect(create).not.toHaveBeenCalled()
  drawer.form.value.lines.push({ qty: 1 })
  await expect(drawer.submit()).rejects.toThrow('refused')
  await drawer.submit()
  // The create succeeded with id 1 and only `saveRest` failed. The second press therefore updates
  // record 1 instead of creating another, and the toast comes once, when both steps are through.
  expect([create.mock.calls.length, update.mock.lastCall?.[0]]).toEqual([1, 1])
  expect(toast).toHaveBeenCalledOnce()
})

test.each([
  [17, 17],
  ['17', '17'],
  [{ id: 17 }, 17],
  [undefined, undefined],
  [null, undefined],
  [true, undefined],
  ['ok', undefined],
])('a create that answers %j has stored the record %j', async (answer, id) => {
  const saveRest = vi.fn(async () => undefined)
  const onSuccess = vi.fn()
  create.mockResolvedValueOnce(answer as number)
  const { result: drawer } = mountDrawer({ saveRest, onSuccess })
  await drawer.openCreate()
  await drawer.submit()
  // A number, a text of digits and an object with an `id` name the record. The other answers, such
  // as true or 'ok', give no id, and null and undefined count as the same here.
  expect(onSuccess.mock.lastCall?.[0] ?? undefined).toBe(id)
  // Without an id there is no record that the rest could be saved to, so that step is left out.
  expect(saveRest.mock.calls.map(([to]: unknown[]) => to)).toEqual(id === undefined ? [] : [id])
  // Whoever reads that all is saved looks no further.
  expect(toast.mock.calls.length).toBe(id === undefined ? 0 : 1)
  expect(drawer.open.value).toBe(false)
})

/** A list behind the form. */
function noteList() {
  const renew = vi.fn(async () => false)
  // `noteShown` returns the function that takes the list out again. It runs when the test ends, so
  // that later tests don't renew this list too.
  onTestFinished(noteShown({ renew }))
  return renew
}

test.each([
  ['a new record', create, (drawer: Drawer) => drawer.openCreate()],
  ['a step that is sent as an update', update, (drawer: Drawer) => drawer.openEdit({ id: 3 })],
])(
  '%s whose answer was lost may be stored: the list shows it, and sending it again takes a yes',
  async (_case, request, open) => {
    const renew = noteList()
    const { result: drawer } = mountDrawer()
    await open(drawer)
    // The error has no response, so nobody knows whether the record was stored. Both cases fail
    // with a post; a lost put further down is sent again without a question.
    request.mockRejectedValueOnce(new AxiosError('gone', 'ECONNABORTED', { method: 'post' } as never))
    await expect(drawer.submit()).rejects.toThrow('gone')
    expect([warning.mock.calls.length, renew.mock.calls.length]).toEqual([1, 1])

    await drawer.submit()
    // The question is cancelled: the request count stays at one and the form stays open.
    expect([request.mock.calls.length, confirm.mock.calls.length, drawer.open.value]).toEqual([1, 1, true])
    confirm.mockImplementation((settings) => answered(settings.onOk))
    await drawer.submit()
    expect([request.mock.calls.length, drawer.open.value]).toEqual([2, false])

    await open(drawer)
    await drawer.submit()
    // The doubt belongs to one opening. The form opened anew saves without a question, so the
    // count stays at the two from before.
    expect(confirm).toHaveBeenCalledTimes(2)
  },
)

test('after a refusal the page behind and what the form takes a part of are read again; the input stays', async () => {
  const list = noteList()
  const recheck = vi.fn(async () => true)
  const { result: drawer } = mountDrawer({ recheck })
  await drawer.openCreate({ name: '甲' })
  create.mockRejectedValueOnce(Object.assign(new Error('已核销'), { code: 400 }))
  await expect(drawer.submit()).rejects.toThrow('已核销')
  // `recheck` runs once for the press and once more after the refusal, while the list behind is
  // read again only after the refusal.
  expect([list, recheck].map(({ mock }) => mock.calls.length)).toEqual([1, 2])
  expect([drawer.open.value, drawer.form.value.name]).toEqual([true, '甲'])
})

test('what a colleague gives back can be taken', async () => {
  let [limit, free] = [2, 2]
  async function recheck() {
    const isSame = limit === free
    // The old limit has to be compared before it is overwritten; otherwise the answer would be
    // that nothing has changed.
    limit = free
    return isSame
  }
  const { result: drawer } = mountDrawer({ recheck })
  await drawer.openCreate({ lines: [{ qty: 5 }] })
  drawer.formRef.value = {
    validate: async () => {
      if (drawer.form.value.lines[0]!.qty > limit) throw new Error('不能超过')
    },
  }
  await drawer.submit()
  free = 10
  // The limit goes from 2 to 10, so `recheck` answers false: the user is warned and nothing is
  // sent, though 5 would fit now. The old limit's refusal must not keep `recheck` from running, or
  // the 10 would never be found. The next press finds 10 unchanged and sends.
  await drawer.submit()
  expect([warning.mock.calls.length, create.mock.calls.length]).toEqual([1, 0])
  await drawer.submit()
  expect(create).toHaveBeenCalledOnce()
})

test('a default date that has changed at midnight is no colleague’s change', async () => {
  let today = '2026-12-30'
  const row = { id: 4, name: '甲' }
  let now = row
  noteSource(row, { renew: async () => true, now: () => now })
  const { result: drawer } = mountComposable(() =>
    useFormDrawer<{ name: string; date: string }, typeof row, object>({
      // The row has no date, so the form's date is the default of the day on which it was opened.
      emptyForm: () => ({ name: '', date: today }),
      update,
    }),
  )
  await drawer.openEdit(row)
  today = '2026-12-31'
  now = { ...row }
  // The new row differs only in a field that isn't sent. Comparing forms built on two different
  // days would add a false difference, the 30th against the 31st, and hold up the save.
  Object.assign(now, { updateTime: 'later' })
  await drawer.submit()
  expect(update).toHaveBeenCalledWith(4, { name: '甲', date: '2026-12-30' })
})

describe.each(['request', 'list'])('a record that a colleague has saved meanwhile, by its %s', (from) => {
  const stored = { id: 4, name: '甲', lines: [{ qty: 1 }] }

  /** The form gets the very row of a list, which changes when it is read again. */
  async function editListed(colleague: object, own: Partial<Form>): Promise<Drawer> {
    // A copy for each test, so that typing into the form can't reach `stored`, from which the
    // colleague's version is made.
    const row = structuredClone(stored)
    let now: object = row
    // Only a renewal brings the colleague's version, so the form notices the change just when it
    // has the list read again before saving.
    async function renew() {
      now = { ...structuredClone(stored), ...colleague }
      return true
    }
    noteSource(row, { renew, now: () => now })
    const { result: drawer } = mountDrawer()
    await drawer.openEdit(row)
    Object.assign(drawer.form.value, own)
    return drawer
  }

  async function editWhile(colleague: object, own: Partial<Form>): Promise<Drawer> {
    if (from === 'list') return editListed(colleague, own)
    // The first reading, for opening, gives the old record; later ones give the colleague's.
    const fetch = vi
      .fn(async () => ({ ...stored, ...colleague }))
      .mockResolvedValueOnce(structuredClone(stored))
    const { result: drawer } = mountDrawer({ fetch })
    await drawer.openEdit({ id: 4 })
    Object.assign(drawer.form.value, own)
    return drawer
  }

  test.each([
    ['has not changed', {}, { name: '乙' }],
    ['says already what the user is about to save', { name: '乙' }, { name: '乙' }],
    ['differs in what is not sent', { updateTime: 'later' }, { name: '乙' }],
  ])('is saved without a question when it %s', async (_case, colleague, own) => {
    const drawer = await editWhile(colleague, own)
    await drawer.submit()
    // The second case is the subtle one: 甲 has become 乙 on both sides, so there is nothing to
    // decide although the record has changed.
    expect(confirm).not.toHaveBeenCalled()
    expect(update).toHaveBeenCalledWith(4, { name: '乙', lines: [{ qty: 1 }] })
  })

  test('shows what is new in the fields that the user left alone, and is saved by the next press', async () => {
    const drawer = await editWhile({ lines: [{ qty: 5 }, { qty: 9 }] }, { name: '乙' })
    await drawer.submit()
    await flushPromises()
    // The user changed the name and the colleague the lines, so no field is in dispute. The first
    // press puts the new lines into the form, names them in a warning and sends nothing.
    expect([warning.mock.lastCall, update.mock.calls, drawer.open.value]).toMatchObject([
      [{ content: expect.stringContaining('明细') as string }],
      [],
      true,
    ])
    expect([drawer.form.value, drawer.dirty.value]).toEqual([
      { id: 4, name: '乙', lines: [{ qty: 5 }, { qty: 9 }] },
      true,
    ])
    await drawer.submit()
    expect(update).toHaveBeenCalledWith(4, { name: '乙', lines: [{ qty: 5 }, { qty: 9 }] })
    expect(confirm).not.toHaveBeenCalled()
  })

  test('leaves it to the user whose change of the same field counts', async () => {
    const drawer = await editWhile({ name: '丙' }, { name: '乙' })
    await drawer.submit()
    // Cancel decides nothing: the request isn't sent and the user's 乙 stays.
    expect([update.mock.calls, drawer.form.value.name]).toEqual([[], '乙'])

    confirm.mockImplementation((settings) => answered(settings.other?.onClick))
    await drawer.submit()
    await flushPromises()
    // The third button takes the colleague's value. The form then equals the stored record, so it
    // has no changes left.
    expect([update.mock.calls, drawer.form.value.name, drawer.dirty.value]).toEqual([[], '丙', false])

    confirm.mockImplementation((settings) => answered(settings.onOk))
    // A fresh drawer is needed, since the first one no longer holds a change that could be in
    // dispute. Here the user's own value wins and goes out with the same press.
    const other = await editWhile({ name: '丙' }, { name: '乙' })
    await other.submit()
    expect(update).toHaveBeenCalledWith(4, { name: '乙', lines: [{ qty: 1 }] })
  })
})

test('what others save while the user is asked is not undone by the answer', async () => {
  const storing = (name: string, qty: number) => async () => ({ id: 4, name, lines: [{ qty }] })
  const fetch = vi.fn(storing('甲', 1))
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.name = '乙'
  fetch.mockImplementation(storing('丙', 1))
  confirm.mockImplementation((settings) => {
    // The quantity changes from 1 to 5 while the question is open, so what was read before the
    // question is out of date once the user answers.
    fetch.mockImplementation(storing('丙', 5))
    return answered(settings.onOk)
  })
  await drawer.submit()
  await drawer.submit()
  // The name has been decided and is not asked about again. The one update carries the colleague's
  // 5; with the record as it was before the question, it would put back 1.
  expect([confirm.mock.calls.length, update.mock.calls]).toEqual([
    1,
    [[4, { name: '乙', lines: [{ qty: 5 }] }]],
  ])
})

test('what the user has decided about a colleague’s change is not asked again after a refusal', async () => {
  const fetch = vi.fn(async () => ({ id: 4, name: '丙', lines: [] }))
  fetch.mockResolvedValueOnce({ id: 4, name: '甲', lines: [] })
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.name = '乙'
  confirm.mockImplementation((settings) => answered(settings.onOk))
  update.mockRejectedValueOnce(Object.assign(new Error('已审核'), { code: 400 }))
  await expect(drawer.submit()).rejects.toThrow('已审核')
  await drawer.submit()
  // The stored name is still 丙 at the second press, as the first update was refused. The decision
  // for 乙 is kept, so there are two requests but one question.
  expect([confirm.mock.calls.length, update.mock.calls.length]).toEqual([1, 2])
})

test('stock that a line shows but does not send is no colleague’s change of it', async () => {
  const withStock = (stock: number) => async () => ({ id: 4, name: '甲', lines: [{ qty: 1, stock }] })
  // The stock is 30 when the form opens and 20 when it is read again. Compared with its stock, the
  // line would look changed by both sides; `toPayload` drops the stock, so the quantity of 7 goes
  // out at the first press.
  const fetch = vi.fn(withStock(20)).mockImplementationOnce(withStock(30))
  const toPayload = ({ name, lines }: Form) => ({ name, lines: lines.map(({ qty }) => ({ qty })) })
  const { result: drawer } = mountDrawer({ fetch, toPayload })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.lines[0]!.qty = 7
  await drawer.submit()
  expect([confirm.mock.calls, update.mock.lastCall]).toEqual([[], [4, { name: '甲', lines: [{ qty: 7 }] }]])
})

test('what an import has changed comes into the form, and what was typed stays', async () => {
  const fetch = vi.fn(async () => ({ id: 4, name: '甲', lines: [{ qty: 1 }] }))
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.name = '乙'
  fetch.mockResolvedValue({ id: 4, name: '甲', lines: [{ qty: 1 }, { qty: 9 }] })
  const renewed = drawer.renew()
  // The form is closed while the renewal is still running. The typed name has to count as a change
  // during that time too, so the question comes, and its cancel keeps the drawer open.
  await drawer.close()
  await renewed
  expect(confirm, 'typed text is gone without a question').toHaveBeenCalledOnce()
  expect([drawer.form.value, drawer.dirty.value]).toEqual([
    { id: 4, name: '乙', lines: [{ qty: 1 }, { qty: 9 }] },
    true,
  ])
  // One press is enough, because the renewal has already shown the new line in the form.
  await drawer.submit()
  expect(update).toHaveBeenCalledOnce()
})

test('something new about a list is sent only once its user has seen how that has changed', async () => {
  const list = [{ id: 1 }]
  let now = list
  noteSource(list, { renew: async () => true, now: () => now })
  const { result: drawer } = mountDrawer({ about: () => [list] })
  await drawer.openCreate({ name: '甲' })
  // The form itself hasn't changed, but the list that it is about now has a second entry. The
  // first press only warns, and the next one creates the record.
  now = [{ id: 1 }, { id: 2 }]
  await drawer.submit()
  expect([warning.mock.calls.length, create.mock.calls.length]).toEqual([1, 0])
  await drawer.submit()
  expect(create).toHaveBeenCalledOnce()
})

test('what a lost answer has stored all the same is no colleague’s', async () => {
  const fetch = vi.fn(async () => ({ id: 4, name: '甲', lines: [] as Form['lines'] }))
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.name = '乙'
  update.mockRejectedValueOnce(new AxiosError('gone', 'ECONNABORTED', { method: 'put' } as never))
  await expect(drawer.submit()).rejects.toThrow('gone')
  // The lost request did arrive, so the record says 乙. Measured by the first reading, 甲, both
  // sides would seem to have changed the name; since 乙 is what this form sent, 丙 is saved without
  // a question.
  fetch.mockResolvedValue({ id: 4, name: '乙', lines: [] })
  drawer.form.value.name = '丙'
  await drawer.submit()
  expect([confirm.mock.calls, update.mock.lastCall]).toEqual([[], [4, { name: '丙', lines: [] }]])
})

test('a line that has arrived without an answer stands there once, whatever a colleague has changed since', async () => {
  const fetch = vi.fn(async () => ({ id: 4, name: '甲', lines: [] as Form['lines'] }))
  const { result: drawer } = mountDrawer({ fetch })
  await drawer.openEdit({ id: 4 })
  drawer.form.value.lines.push({ qty: 5 })
  update.mockRejectedValueOnce(new AxiosError('gone', 'ECONNABORTED', { method: 'put' } as never))
  await expect(drawer.submit()).rejects.toThrow('gone')
  // The server has given the line an id and a unit, so it no longer equals the line in the form.
  // Taken for a colleague's, it would stand beside the typed one, and the quantity of 5 would be
  // stored twice.
  const arrived = { id: 9, qty: 5, unit: '件' }
  fetch.mockResolvedValue({ id: 4, name: '乙', lines: [arrived] })
  await drawer.submit()
  await drawer.submit()
  expect(update).toHaveBeenLastCalledWith(4, { name: '乙', lines: [arrived] })
})

test('what changes after the press is neither checked nor sent', async () => {
  const answer = deferred<unknown>()
  create.mockReturnValueOnce(answer.promise)
  const { result: drawer } = mountDrawer()
  await drawer.openCreate({ lines: [{ qty: 15 }] })
  const saved = drawer.submit()
  await flushPromises()
  const [payload] = create.mock.lastCall!
  // The mock keeps the payload by reference. If it shared its lines with the form, the check below
  // would find 250 instead of 15.
  drawer.form.value.lines[0]!.qty = 250
  answer.resolve(1)
  await saved
  expect(payload).toEqual({ name: '', lines: [{ qty: 15 }] })
})

test('values that are on their way fill only the form that waits for them', async () => {
  const late = [deferred<Partial<Form> | undefined>(), deferred<Partial<Form> | undefined>()]
  const { result: drawer } = mountDrawer()
  const first = drawer.openCreate(late[0]!.promise)
  // The drawer opens before its values are there, and shows that it is loading.
  expect([drawer.open.value, drawer.loading.value]).toEqual([true, true])
  await drawer.close()
  await drawer.openCreate({ name: '手填' })
  late[0]!.resolve({ name: '迟到' })
  await first
  expect([drawer.open.value, drawer.form.value.name]).toEqual([true, '手填'])

  const second = drawer.openCreate(late[1]!.promise)
  // When the promise gives no values there is nothing to fill in, and the drawer closes again.
  late[1]!.resolve(undefined)
  await second
  expect(drawer.open.value).toBe(false)
})

test('blanks around texts are neither sent nor counted as input; a password keeps its own', async () => {
  const { result: drawer } = mountDrawer()
  await drawer.openCreate({ name: '甲' })
  drawer.form.value.name = ' 甲 '
  expect(drawer.dirty.value).toBe(false)
  // Blanks are cut at the ends of a text, also inside lines, but not within it: the blank before 二
  // stays because it follows a line break.
  Object.assign(drawer.form.value, { remark: ' 一\n 二 \n', password: ' x ', lines: [{ batchNo: 'B1 ' }] })
  await drawer.submit()
  expect(create).toHaveBeenCalledWith({
    name: '甲',
    remark: '一\n 二',
    password: ' x ',
    lines: [{ batchNo: 'B1' }],
  })
})

test('saving shows at once, while prices are still looked up', async () => {
  const prices = deferred<void>()
  const { result: drawer } = mountDrawer({ check: () => false })
  await drawer.openCreate()
  drawer.formRef.value = { validate: () => prices.promise }
  const saved = drawer.submit()
  await flushPromises()
  // The validation is still waiting for prices, yet `saving` is already true, so the user sees
  // that the press has counted. When `check` then refuses, it has to be set back without a
  // request.
  expect([drawer.saving.value, create.mock.calls.length]).toEqual([true, 0])
  prices.resolve()
  await saved
  expect([drawer.saving.value, create.mock.calls.length]).toEqual([false, 0])
})

test('whether a form can be saved is asked by what its look-ups have filled in', async () => {
  const { result: drawer } = mountDrawer({ canSave: () => drawer.form.value.name !== '停用' })
  await drawer.openCreate()
  const answer = deferred<void>()
  // The look-up is registered with the form's inputs, and `submit` waits for it. Asked at the
  // press, `canSave` would still see an empty name and let the form through.
  void drawer.inputs.fills(answer.promise.then(() => (drawer.form.value.name = '停用')))
  const saved = drawer.submit()
  answer.resolve()
  await saved
  expect([create.mock.calls.length, drawer.open.value]).toEqual([0, true])
})

test('the keyboard saves no form below the dialog that it is used in', async () => {
  document.body.innerHTML =
    '<div role="dialog"><form><input></form></div><div role="dialog"><button></button></div>'
  const { result: drawer } = mountDrawer()
  await drawer.openCreate()
  // The form's element tells the drawer which of the two dialogs it stands in.
  const nativeElement = document.querySelector('form')!
  drawer.formRef.value = { validate: async () => undefined, nativeElement }
  const pressIn = (selector: string) =>
    document
      .querySelector(selector)!
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true, bubbles: true }))
  // The key comes from the other dialog, so this form must not be saved, although it is the only
  // open drawer. The same key from its own input saves it.
  pressIn('button')
  await flushPromises()
  expect(create).not.toHaveBeenCalled()
  pressIn('input')
  await flushPromises()
  expect(create).toHaveBeenCalledOnce()
})
