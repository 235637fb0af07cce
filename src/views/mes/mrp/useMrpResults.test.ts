import { flushPromises } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { listMrpResults, updateMrpResult, type MrpResult } from '@/api/mes/plan'
import { useMrpResults } from './useMrpResults'

vi.mock('@/api/mes/plan', () => ({ listMrpResults: vi.fn(), updateMrpResult: vi.fn() }))

async function setUp() {
  // This is the server's copy. The list mock hands out a fresh object each time, so a line on the
  // screen can't change merely because the stored one did.
  const stored = { id: 1, status: 'NEW', suggestQty: 10, supplierId: 3, price: 2 } as MrpResult
  const waiting: ((isTaken?: boolean) => void)[] = []
  vi.mocked(listMrpResults).mockImplementation(async () => [{ ...stored }])
  // The reset drops calls from earlier tests, as one test below compares the complete list of
  // calls.
  vi.mocked(updateMrpResult)
    .mockReset()
    .mockImplementation(
      (_, body) =>
        new Promise((resolve, reject) => {
          // Accepting writes the body into the stored line; refusing leaves that line as it was.
          waiting.push((isTaken = true) =>
            isTaken ? resolve(Object.assign(stored, body)) : reject(new Error('no')),
          )
        }),
    )
  const runId = ref(1)
  // Outside a component the watchers need a scope of their own, which is stopped after the test.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const results = scope.run(() => useMrpResults(() => runId.value))!
  await flushPromises()
  async function answer(isTaken?: boolean) {
    await flushPromises()
    // Exactly one open request shows that saves don't overlap. The flush after the answer lets the
    // next edit in the queue send its own.
    expect(waiting).toHaveLength(1)
    waiting.shift()!(isTaken)
    await flushPromises()
  }
  // The line is a function because a reload puts new objects in the list; a reference kept from
  // before would be out of date.
  return { ...results, stored, runId, answer, line: () => results.loader.data.value![0]! }
}

it('keeps the last quantity typed while answers are slow, and has a release wait for it', async () => {
  const { line, stored, answer, setQuantity, quantityOf, saveEdits } = await setUp()
  setQuantity(line(), 1)
  // Lets the save of 1 go out. 12 is then replaced by 120 before its turn and is never sent, so
  // two answers are enough.
  await flushPromises()
  setQuantity(line(), 12)
  setQuantity(line(), 120)
  const release = vi.fn()
  void saveEdits().then(release)
  await answer()
  expect(quantityOf(line())).toBe(120)
  // The first answer settled the 1, but 120 is still on its way, so the release has to wait on.
  expect(release).not.toHaveBeenCalled()
  await answer()
  expect(stored.suggestQty).toBe(120)
  expect(release).toHaveBeenCalledWith(true)
})

it('keeps a quantity that could not be saved: each release sends it first', async () => {
  const { line, stored, answer, setQuantity, quantityOf, saveEdits } = await setUp()
  setQuantity(line(), 50)
  const saved = saveEdits()
  await answer(false)
  // After the refusal the screen keeps the typed 50 while the server still has 10. This first call
  // just waited for the save under way; the next one sends the 50 again.
  expect([await saved, quantityOf(line()), stored.suggestQty]).toEqual([false, 50, 10])
  const savedNow = saveEdits()
  await answer()
  expect([await savedNow, stored.suggestQty]).toEqual([true, 50])
})

it('releases nothing with a quantity that failed before the last one was typed', async () => {
  const { loader, stored, answer, setQuantity, saveEdits } = await setUp()
  const others = { ...stored, id: 2 }
  vi.mocked(listMrpResults).mockImplementation(async () => [{ ...stored }, { ...others }])
  await loader.reload()
  const [first, second] = loader.data.value!
  // The refused 50 is no longer in the queue when 20 is typed, so the queue alone would report
  // success. The quantity that is still unsaved has to be noticed as well.
  setQuantity(first!, 50)
  await answer(false)
  setQuantity(second!, 20)
  const areSaved = saveEdits()
  await answer()
  await answer()
  expect(await areSaved).toBe(true)
  expect(vi.mocked(updateMrpResult).mock.calls.map(([id, { suggestQty }]) => [id, suggestQty])).toEqual([
    [1, 50],
    [2, 20],
    [1, 50],
  ])
})

it("doesn't send the old supplier with a quantity typed just after a new one was chosen", async () => {
  const { line, answer, setQuantity, setSupplier } = await setUp()
  void setSupplier(line(), 7)
  // Typed while the screen still shows supplier 3. The save must read the stored line when its
  // turn comes, after supplier 7 has arrived there.
  setQuantity(line(), 30)
  await answer()
  await answer()
  expect(line()).toMatchObject({ suggestQty: 30, supplierId: 7, price: null })
})

it('keeps what a colleague has changed about a line', async () => {
  const { line, stored, answer, setQuantity, setSupplier } = await setUp()
  // Changed on the server after the lines were loaded, so the screen still holds supplier 3 and a
  // price of 2. A save built from the screen would undo the colleague's change.
  Object.assign(stored, { supplierId: 8, supplierName: '宏达', price: 5 })
  setQuantity(line(), 30)
  await answer()
  expect(stored).toMatchObject({ suggestQty: 30, supplierId: 8, price: 5 })
  expect(line()).toMatchObject({ suggestQty: 30, supplierName: '宏达' })
  // The same the other way round: choosing a supplier must not send the 30 from the screen over
  // the stored 40.
  stored.suggestQty = 40
  void setSupplier(line(), 7)
  await answer()
  expect(stored).toMatchObject({ suggestQty: 40, supplierId: 7 })
})

it('keeps the ticks when a supplier is corrected, but for lines that are released', async () => {
  const { line, stored, loader, tickedIds, answer, setSupplier } = await setUp()
  tickedIds.value = [1]
  void setSupplier(line(), 7)
  await answer()
  expect(tickedIds.value).toEqual([1])
  stored.status = 'RELEASED'
  await loader.reload()
  expect(tickedIds.value).toEqual([])
})

it('leaves neither lines nor ticks under a run that failed to load', async () => {
  const { loader, tickedIds, runId } = await setUp()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  tickedIds.value = [1]
  vi.mocked(listMrpResults).mockRejectedValue(new Error('down'))
  runId.value = 2
  // Checked without a flush in between: the ticks must go at the moment the run changes, before
  // the new lines are asked for.
  expect(tickedIds.value).toEqual([])
  await flushPromises()
  expect([loader.data.value, loader.failed.value]).toEqual([undefined, true])
})
