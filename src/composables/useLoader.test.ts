/*
 * Pins down which answers a loader accepts and how long it shows them. Most tests hold requests
 * open and answer them out of order, late or with a failure, then compare the data with the query
 * that is wanted by then. The rest cover dialogs, manual searches that wait for input, and records
 * that are read again through the shared store helpers.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { latest, readAgain } from '@/utils/stored'
import { useInputScope } from './inputScope'
import { deferred, mountComposable } from './testing'
import { useLoader } from './useLoader'

/**
 * Marked as handled, since the loader prints other failures to the console.
 */
const told = Object.assign(new Error('502'), { handled: true })

/** A server that answers each request when the test says so. */
function slowServer<Query>() {
  // Kept in the order of asking, so that `answer(1, …)` settles the second request whenever the
  // test likes.
  const answers: ReturnType<typeof deferred<string | null>>[] = []
  const fetch = vi.fn((_query: Query) => {
    answers.push(deferred())
    return answers.at(-1)!.promise
  })
  async function answer(index: number, outcome: string | null | Error) {
    if (outcome instanceof Error) answers[index]!.reject(outcome)
    else answers[index]!.resolve(outcome)
    await flushPromises()
  }
  return { fetch, answer }
}

test('data go with their query at once, and only the newest answer counts', async () => {
  const { fetch, answer } = slowServer<{ partner: number; days: string[] }>()
  const query = reactive({ partner: 1, days: ['01'] })
  const { data, answered, loading, failed } = mountComposable(() => useLoader(fetch, query)).result
  await answer(0, '甲')
  expect([data.value, answered.value]).toEqual(['甲', { partner: 1, days: ['01'] }])

  query.partner = 2
  query.days.push('02')
  // Checked before the next tick: the old data go as soon as the query differs, while the new
  // request is sent only by the watcher. Two changed fields therefore make one request.
  expect([data.value, answered.value, loading.value]).toEqual([undefined, undefined, true])
  await nextTick()
  query.partner = 3
  await nextTick()
  expect(fetch).toHaveBeenCalledTimes(3)
  await answer(2, '丙')
  // The failure of an overtaken request must not disturb the newer answer, so `failed` stays
  // false.
  await answer(1, told)
  expect([data.value, answered.value?.partner, loading.value, failed.value]).toEqual(['丙', 3, false, false])
})

test.each([told, null])('a reload keeps the data until it fails with %s', async (outcome) => {
  const { fetch, answer } = slowServer<number>()
  const { data, failed, reload } = mountComposable(() => useLoader(fetch, () => 0)).result
  await answer(0, '甲')
  // Not awaited, because it settles only with the answer that the test gives below.
  void reload()
  expect(data.value).toBe('甲')
  await answer(1, outcome)
  // Without `ifNull`, an answer of null counts as a failure just like a thrown error, and both
  // take the data away.
  expect([data.value, failed.value]).toEqual([undefined, true])
  void reload()
  await answer(2, '乙')
  expect([data.value, failed.value]).toEqual(['乙', false])
})

test('null may stand for an empty list, and no query asks for nothing', async () => {
  const fetch = vi.fn(async (_id: number) => null)
  const id = ref<number>()
  const { data, loading } = mountComposable(() => useLoader(fetch, id, { ifNull: [] })).result
  expect([fetch.mock.calls, loading.value]).toEqual([[], false])
  id.value = 1
  await flushPromises()
  expect(data.value).toEqual([])
})

test('a dialog keeps its data while it closes and starts afresh when it opens', async () => {
  const { fetch, answer } = slowServer<number>()
  const open = ref(false)
  const onLoaded = vi.fn()
  const { result, wrapper } = mountComposable(() => useLoader(fetch, 7, { when: () => open.value, onLoaded }))
  function show(isOpen: boolean) {
    open.value = isOpen
    return nextTick()
  }
  expect(fetch).not.toHaveBeenCalled()
  await show(true)
  await answer(0, '甲')
  void result.reload()
  await show(false)
  // Closing has made this request outdated, so its answer is dropped and the earlier data stay on
  // the screen.
  await answer(1, '迟')
  expect(result.data.value).toBe('甲')
  await show(true)
  // The query is still 7, yet opening clears what was loaded before and asks again.
  expect(result.data.value).toBeUndefined()
  wrapper.unmount()
  await answer(2, '更迟')
  // Of three answers only the first was still wanted: the second came after closing, the third
  // after unmounting.
  expect(onLoaded.mock.calls).toEqual([['甲', 7]])
})

test('a manual loader takes a changed query only when searching', async () => {
  const fetch = vi.fn(async ({ month }: { month: number }) => `${month}月`)
  const query = reactive({ month: 1 })
  const { data, reload, search } = mountComposable(() => useLoader(fetch, query, { manual: true })).result
  query.month = 2
  await reload()
  // A reload repeats the query that was read at setup, so the change to 2 doesn't count yet.
  expect(data.value).toBe('1月')
  await search()
  await flushPromises()
  expect(data.value).toBe('2月')
  // Setup, reload and search make three. The watcher notices the new month as well, but finds that
  // the search has already asked for it.
  expect(fetch).toHaveBeenCalledTimes(3)
})

test('a dialog loads what it is about, whatever a field beneath it can’t take; its search waits for that', async () => {
  const fetch = vi.fn(async ({ month }: { month: number }) => `${month}月`)
  const query = reactive({ month: 1 })
  const { inputs, report } = mountComposable(() => ({
    inputs: useInputScope(),
    report: useLoader(fetch, query, { manual: true }),
  })).result
  const field = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => field.remove())
  // Registers the field as one that can't take its text; what this returns undoes it after the
  // test.
  onTestFinished(inputs.refuse(field))
  await flushPromises()
  query.month = 2
  await report.search()
  // The refused field holds back the search without rejecting it, whereas `load` below doesn't ask
  // the input scope at all.
  expect(report.data.value).toBe('1月')
  await report.load()
  expect(report.data.value).toBe('2月')
})

test('a search waits for what was typed into its filters', async () => {
  const lookUp = deferred<void>()
  const fetch = vi.fn(async ({ account }: { account: string }) => account)
  const query = reactive({ account: 'all' })
  const { inputs, ledger } = mountComposable(() => ({
    inputs: useInputScope(),
    ledger: useLoader(fetch, query, { manual: true }),
  })).result
  await flushPromises()
  // The account is written only when the look-up resolves. The search starts before that and must
  // still ask for 1002, not for all.
  void inputs.fills(lookUp.promise.then(() => void (query.account = '1002')))
  void ledger.search()
  lookUp.resolve()
  await flushPromises()
  expect(ledger.data.value).toBe('1002')
})

test.each([
  ['goes once it is gone', 404, undefined],
  ['stays while nobody says more about it', 500, { id: 7 }],
])('a record that is read again for a save %s', async (_case, code, shown) => {
  const failure = Object.assign(new Error('系统繁忙'), { code, handled: true })
  const fetch = vi.fn().mockResolvedValueOnce({ id: 7 }).mockRejectedValue(failure)
  const { data } = mountComposable(() => useLoader<{ id: number }>(fetch)).result
  await flushPromises()
  // The reading may reject; what matters here is only what the loader shows afterwards.
  await readAgain([data.value!]).catch(() => undefined)
  expect(data.value).toEqual(shown)
})

// `pop` answers the newest waiting request first, `shift` the oldest, so that each case meets its
// awkward order.
test.each([
  ['earlier', 'pop'],
  ['later', 'shift'],
] as const)(
  'a record is known as it is stored, though its page loads again a little %s',
  async (when, next) => {
    let stored = { price: 100 }
    const due: (() => void)[] = []
    // Each request is bound to what is stored when it is asked, so one sent before the change
    // still brings the price of 100, however late it is answered.
    const fetch = () => new Promise<typeof stored>((resolve) => due.push(resolve.bind(undefined, stored)))
    const answerNext = () => (due[next]()?.(), flushPromises())
    const { data, reload } = mountComposable(() => useLoader(fetch)).result
    await answerNext()
    const shown = data.value!
    if (when === 'earlier') void reload()
    stored = { price: 9500 }
    const known = readAgain([shown]).then(() => latest(shown))
    await flushPromises()
    if (when === 'later') void reload()
    // An answer that no longer counts can lead to another request, so several rounds are played;
    // with none waiting, a round only flushes promises.
    for (let left = 4; left > 0; left--) await answerNext()
    expect([await known, data.value]).toEqual([stored, stored])
  },
)
