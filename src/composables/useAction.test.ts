/*
 * Checks how an action asks, runs, reports and reloads, with the toast and the dialog replaced by
 * spies. A test answers a question by calling `onOk` or `onCancel` from the settings that the
 * dialog last received. Deferred promises hold back the server, the reload or the second reading,
 * so that the state in between can be checked, and a mocked `performance.now` decides whether a
 * click counts as a double one. The tests around a colleague's change share a small stored record,
 * which is set up anew for each.
 */
import { flushPromises } from '@vue/test-utils'
import { AxiosError } from 'axios'
import { beforeEach, describe, expect, onTestFinished, test, vi, type MockInstance } from 'vitest'
import { ref } from 'vue'
import { message, modal } from '@/ui'
import { noteShown, noteSource } from '@/utils/stored'
import { useInputScope } from './inputScope'
import { deferred, mountComposable } from './testing'
import { useAction } from './useAction'

let toast: MockInstance<typeof message.success>
let dialog: MockInstance<typeof modal.confirm>

beforeEach(() => {
  toast = vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  // Gives no function to close the dialog. A test whose question may be withdrawn has to return
  // one, because `ask` calls it.
  dialog = vi.spyOn(modal, 'confirm').mockReturnValue(undefined as never)
})

test('runs at once without a question, toasts, reloads and then gives the result', async () => {
  const order: string[] = []
  const loading = ref(false)
  // Notes the loading flag at the moment of the reload: it is still true there, since `run` resets
  // it only after `finish`.
  const reload = vi.fn(async () => void order.push(`reload ${loading.value}`))
  const approve = useAction(async (id: number, note: string) => `${id}${note}`, {
    confirm: () => undefined,
    successKey: (result) => `好 ${result}`,
    reload,
    loading,
  })
  expect(await approve(3, 'x')).toBe('3x')
  expect(toast).toHaveBeenCalledWith('好 3x')
  expect(reload).toHaveBeenCalledWith('3x', 3, 'x')
  expect([...order, loading.value]).toEqual(['reload true', false])
})

// An explicit undefined takes the default key, while null does not and so silences the toast. A
// function that gives an empty text silences it too.
test.each([
  [undefined, ['操作成功']],
  ['common.msg.saveSuccess', ['保存成功']],
  [null, []],
  [() => '', []],
])('the toast for successKey %s', async (successKey, texts) => {
  await useAction(async () => 1, { successKey })()
  expect(toast.mock.calls.flat()).toEqual(texts)
})

test('a failed call toasts nothing, reloads nothing and rejects', async () => {
  const reload = vi.fn()
  const loading = ref(false)
  const run = useAction(() => Promise.reject(new Error('refused')), { reload, loading })
  await expect(run()).rejects.toThrow('refused')
  expect([toast.mock.calls.length, reload.mock.calls.length, loading.value]).toEqual([0, 0, false])
})

test('confirming runs the call; after a failure the user can try again; an answer closes the question', async () => {
  const loading = ref(false)
  const reloaded = deferred<void>()
  const answer = deferred<string>()
  // The first call is refused; every later one waits for `answer`.
  const call = vi
    .fn<(id: number) => Promise<string>>(() => answer.promise)
    .mockRejectedValueOnce(new Error('refused'))
  const remove = useAction(call, { confirm: (id) => `删除 ${id}？`, loading, reload: () => reloaded.promise })
  const done = vi.fn()
  void remove(5).then(done)
  const { title, onOk } = dialog.mock.lastCall![0]!
  expect([title, loading.value]).toEqual(['删除 5？', false])

  // The kit keeps the dialog open when this promise fails.
  await expect(onOk!()).rejects.toThrow('refused')
  expect(done).not.toHaveBeenCalled()

  // The same `onOk` works again, because the failure has cleared `sent` and left the question
  // unanswered.
  const secondTry = onOk!()
  expect(loading.value).toBe(true)
  answer.resolve('好')
  await secondTry
  // The dialog is released as soon as the server has answered, and the toast is out. The caller
  // still waits, because its promise settles only after the reload.
  expect([toast.mock.calls.length, done.mock.calls.length]).toEqual([1, 0])
  reloaded.resolve()
  await flushPromises()
  expect(done).toHaveBeenCalledWith('好')
})

test('cancelling runs nothing', async () => {
  const call = vi.fn(async () => 1)
  const result = useAction(call, { confirm: { title: '关闭订单？', okType: 'danger' } })()
  const settings = dialog.mock.lastCall![0]!
  expect(settings).toMatchObject({ title: '关闭订单？', okType: 'danger' })
  // Nothing has been sent yet, so cancelling settles the action with undefined instead of
  // rejecting it.
  settings.onCancel!()
  expect(await result).toBeUndefined()
  expect(call).not.toHaveBeenCalled()
})

test('a repeated call joins the first, also just after a fast answer; another row has its own', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  const call = vi.fn(async (row: { id: number }, _click?: Event) => row.id)
  const run = useAction(call)
  // Each click brings an event of its own, which is left out of the comparison. The second call
  // for row 1 therefore joins the first, and only two calls are made.
  const results = [1, 1, 2].map((id) => run({ id }, new Event('click')))
  expect([1, 3].map((id) => run.isRunning({ id }))).toEqual([true, false])
  expect(await Promise.all(results)).toEqual([1, 1, 2])
  // The answer came at time 0, so the attempt stays joinable until 400. A click at 250 gets the
  // old outcome, and one at 1000 starts the third call.
  now.mockReturnValue(250)
  await run({ id: 1 }, new Event('click'))
  expect(call).toHaveBeenCalledTimes(2)
  now.mockReturnValue(1000)
  await run({ id: 1 }, new Event('click'))
  expect(call).toHaveBeenCalledTimes(3)
  now.mockRestore()
})

test('a switch that is turned on, off and on again ends up on', async () => {
  const turn = vi.fn(async (_id: number, _isOn: boolean) => undefined)
  const run = useAction(turn)
  // The three turns come within the time of a double click. Starting the second drops the finished
  // first attempt; otherwise the last turn would join it and the switch would end up off.
  for (const isOn of [true, false, true]) await run(1, isOn)
  expect(turn.mock.lastCall).toEqual([1, true])
})

test('a double click asks once, and a failed reload does not offer the call again', async () => {
  // The reload fails after the payment went through. `finish` swallows that, so `onOk` resolves,
  // the dialog can close and the caller still gets 1.
  const pay = useAction(async () => 1, { confirm: '付款？', reload: () => Promise.reject({ handled: true }) })
  const paid = pay()
  void pay()
  expect(dialog).toHaveBeenCalledOnce()
  await dialog.mock.lastCall![0].onOk!()
  expect(await paid).toBe(1)
})

test.each([
  ['beside an id', (id: number, qty: number) => [id, { qty }]],
  ['in an order', (id: number, qty: number) => [{ items: [{ materialId: id, qty }, { materialId: qty }] }]],
])('after a lost answer it asks, also when what was typed %s has been corrected', async (_case, argsOf) => {
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const call = vi
    .fn(async (..._args: unknown[]) => 1)
    .mockRejectedValueOnce(new AxiosError('gone', 'ERR_NETWORK', { method: 'post' } as never))
  const receive = useAction(call)
  await expect(receive(...argsOf(5, 600))).rejects.toThrow('gone')
  // Id 6 is another subject and goes out without a question, although the answer for 5 is still
  // unknown.
  expect(await receive(...argsOf(6, 600))).toBe(1)
  dialog.mockImplementationOnce((settings) => settings.onCancel?.())
  // Correcting 600 to 601 still means id 5, so the user is asked. Declining rejects with an error
  // marked as handled, and the call count stays at 2.
  await expect(receive(...argsOf(5, 601))).rejects.toMatchObject({ handled: true })
  expect(call).toHaveBeenCalledTimes(2)
  dialog.mockImplementationOnce((settings) => settings.onOk?.())
  expect(await receive(...argsOf(5, 602))).toBe(1)
  expect(dialog).toHaveBeenCalledTimes(2)
})

describe('an order that a colleague may change meanwhile', () => {
  const refusal = Object.assign(new Error('只有草稿可以审核'), { code: 400, handled: true })
  const withdraw = vi.fn()
  // `stored` is what the server has and `shown` what the page has read last. They part when a test
  // assigns `stored`, and meet again when `renew` completes.
  let stored: { id: number; amount: number } | undefined
  let shown: typeof stored
  /** The very object that the page hands on. */
  let opened: NonNullable<typeof stored>
  // Holds back every reading until a test resolves it. After that, further readings in the same
  // test go through at once.
  let reading: ReturnType<typeof deferred<void>>

  beforeEach(() => {
    stored = { id: 7, amount: 100 }
    shown = stored
    reading = deferred()
    withdraw.mockReset()
    dialog.mockReturnValue(withdraw)
    vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
    opened = { id: 7, amount: 100 }
    async function renew() {
      await reading.promise
      // Compares by content, so an equal record in a new object counts as unchanged. A record that
      // is gone is undefined and differs from any text.
      const hasChanged = JSON.stringify(shown) !== JSON.stringify(stored)
      shown = stored
      return hasChanged
    }
    noteSource(opened, { renew, now: () => shown })
    // Registers the same reading among what is shown, since a refusal renews that and not a single
    // record. What `noteShown` returns runs when the test ends, so nothing is left for the next
    // one.
    onTestFinished(noteShown({ renew }))
  })

  function read() {
    reading.resolve()
    return flushPromises()
  }

  test('is approved as it was shown, however quick the yes', async () => {
    const call = vi.fn(async (id: number) => id)
    // The argument is only a number, so `decides` has to supply the record that the user is
    // looking at.
    const approved = useAction(call, { confirm: '审核？', decides: () => opened })(7)
    const yes = dialog.mock.lastCall![0].onOk!()
    await flushPromises()
    expect(call).not.toHaveBeenCalled()
    await read()
    await yes
    expect(await approved).toBe(7)
  })

  test('is approved only by who has seen the change', async () => {
    const call = vi.fn(async (order: typeof opened) => order.amount)
    const approve = useAction(call, { confirm: ({ amount }) => `审核 ${amount}？`, decides: () => opened })
    const approved = approve(opened)
    const { onOk, onCancel } = dialog.mock.lastCall![0]
    // Cancels the question when it is withdrawn, as closing the dialog would; otherwise `approved`
    // would never settle.
    withdraw.mockImplementation(() => onCancel!())
    const tooEarly = onOk!()
    stored = { id: 7, amount: 9500 }
    void read()
    await expect(tooEarly).rejects.toMatchObject({ handled: true })
    expect([await approved, call.mock.calls]).toEqual([undefined, []])
    // Two checks find the change, the one begun on opening and the one behind the early yes. Only
    // the first to finish withdraws the question and warns, so there is one message.
    expect(vi.mocked(message.warning).mock.calls).toEqual([[expect.stringContaining('刚刚被他人修改')]])
    void approve(shown!)
    expect(dialog.mock.lastCall![0].title).toBe('审核 9500？')
  })

  test('is not asked about any more when it is gone', async () => {
    const call = vi.fn(async () => 1)
    void useAction(call, { confirm: '审核？', decides: () => opened })()
    stored = undefined
    await read()
    expect(withdraw).toHaveBeenCalledOnce()
    await expect(dialog.mock.lastCall![0].onOk!()).rejects.toMatchObject({ handled: true })
    expect(call).not.toHaveBeenCalled()
  })

  test('takes a second click where no question is asked', async () => {
    const call = vi.fn(async (id: number) => id)
    const submit = useAction(call, { decides: () => opened })
    stored = { id: 7, amount: 9500 }
    void read()
    const now = vi.spyOn(performance, 'now').mockReturnValue(0)
    // The first click finds 9500 instead of 100 and only warns. The second falls at the same
    // mocked time and joins it. The pause before the first one settles runs on a real timer, which
    // the mocked clock does not shorten.
    expect([await submit(7), await submit(7)]).toEqual([undefined, undefined])
    now.mockReturnValue(1000)
    expect(await submit(7)).toBe(7)
    now.mockRestore()
    expect(call).toHaveBeenCalledOnce()
  })

  test.each([
    ['closes the question when it was refused because it has changed', { id: 7, amount: 9500 }, true],
    ['can be tried again when it was refused for another reason', { id: 7, amount: 100 }, false],
  ])('%s', async (_case, now, closes) => {
    const approve = useAction(() => Promise.reject(refusal), { confirm: '审核？' })
    const done = vi.fn()
    void approve().then(done)
    // Only the amount 9500 counts as news. The other case is a new object with the same content,
    // so the refusal is passed on and the question stays open.
    stored = now
    reading.resolve()
    const answer = Promise.resolve(dialog.mock.lastCall![0].onOk!())
    if (closes) await answer
    else await expect(answer).rejects.toBe(refusal)
    await flushPromises()
    expect([shown, done.mock.calls.length]).toEqual([now, closes ? 1 : 0])
  })
})

test('what is typed beside the button is looked up first, and then handed over', async () => {
  let code = 'C1'
  const button = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => button.remove())
  const handed: string[] = []
  const { save, inputs } = mountComposable(() => ({
    inputs: useInputScope(),
    save: useAction(async (typed: string) => void handed.push(typed)),
  })).result
  button.addEventListener('click', (event) => {
    // `useAction` finds the pressed button through `window.event`, and reads it before its first
    // wait. The stub is therefore needed only while `save` is being called.
    vi.stubGlobal('event', event)
    void save(code)
    vi.unstubAllGlobals()
  })
  const answer = deferred<void>()
  void inputs.fills(answer.promise.then(() => (code = '杭州云栖')))
  button.click()
  // The second click comes while the first is waiting for the lookup and is dropped. Once the
  // answer is in, the button is clicked again by the action, and the handler then passes on the
  // new text instead of C1.
  button.click()
  await flushPromises()
  expect(handed).toEqual([])
  answer.resolve()
  await flushPromises()
  expect(handed).toEqual(['杭州云栖'])
})

test('what waits for an upload ends with it when that fails, and the next press asks', async () => {
  const { publish, inputs } = mountComposable(() => ({
    inputs: useInputScope(),
    publish: useAction(async () => 1, { confirm: '发布？' }),
  })).result
  const upload = deferred<void>()
  const uploaded = inputs.fills(upload.promise)
  // Pressed during the upload, so the question has to wait. When the upload fails, this press ends
  // with undefined and opens no dialog.
  const pressed = publish()
  upload.reject(new Error('文件太大'))
  await expect(uploaded).rejects.toThrow('文件太大')
  expect([await pressed, dialog.mock.calls.length]).toEqual([undefined, 0])
  void publish()
  expect(dialog).toHaveBeenCalledOnce()
})
