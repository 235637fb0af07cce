import { shallowReactive, shallowRef, watch } from 'vue'
import { listMrpResults, updateMrpResult, type MrpResult, type MrpResultPayload } from '@/api/mes/plan'
import { useLoader } from '@/composables/useLoader'

/** The lines of one run, their ticks, and the planner's edits, which are saved one after the other. */
export function useMrpResults(runId: () => number | undefined) {
  const tickedIds = shallowRef<number[]>([])
  /** Quantities that the server doesn't have yet, by line. */
  const typed = shallowReactive(new Map<number, number>())
  let saves: Promise<boolean> | undefined
  let editCount = 0

  const loader = useLoader(readLines, runId, { shared: true, onLoaded: keepTicks, onFailed: untick })
  watch(runId, untick, { flush: 'sync' })

  return { loader, tickedIds, quantityOf, setQuantity, setSupplier, saveEdits }

  function quantityOf(line: MrpResult): number {
    return typed.get(line.id) ?? Number(line.suggestQty)
  }

  function setQuantity(line: MrpResult, qty: number | null): void {
    const run = runId()!
    const suggestQty = qty ?? quantityOf(line)
    typed.set(line.id, suggestQty)
    void enqueue(async () => {
      // The user has typed on while this one waited.
      if (typed.get(line.id) !== suggestQty) return
      await save(run, line, { suggestQty })
      if (typed.get(line.id) === suggestQty) typed.delete(line.id)
    })
  }

  async function setSupplier(line: MrpResult, supplierId: number | null): Promise<void> {
    const run = runId()!
    await enqueue(async () => {
      await save(run, line, { supplierId, price: null })
      void loader.reload()
    })
  }

  /** Tells whether the server has what is on the screen; what it didn't take before is sent once more. */
  async function saveEdits(): Promise<boolean> {
    if (!(await editsSaved())) return false
    const failed = (loader.data.value ?? []).filter(({ id }) => typed.has(id))
    for (const line of failed) if (line.status === 'NEW') setQuantity(line, quantityOf(line))
    return editsSaved()
  }

  /** Waits for the edits under way, and tells whether the server took them all. */
  async function editsSaved(): Promise<boolean> {
    const awaited = saves
    const areSaved = (await awaited) ?? true
    return saves && saves !== awaited ? (await editsSaved()) && areSaved : areSaved
  }

  function enqueue(edit: () => Promise<void>): Promise<boolean> {
    editCount++
    const before = saves ?? Promise.resolve(true)
    const own: Promise<boolean> = before
      // A failure has been shown.
      .then((areSaved) =>
        edit().then(
          () => areSaved,
          () => false,
        ),
      )
      .finally(() => {
        if (saves === own) saves = undefined
      })
    return (saves = own)
  }

  /** The request replaces the whole line, of which a colleague may have changed the rest. */
  async function save(run: number, line: MrpResult, change: Partial<MrpResultPayload>): Promise<void> {
    const stored = (await listMrpResults(run)).find(({ id }) => id === line.id) ?? line
    const { suggestQty, supplierId, price } = stored
    const body = { suggestQty: Number(suggestQty), supplierId, price, ...change }
    await updateMrpResult(line.id, body)
    Object.assign(line, stored, body)
  }

  /** An answer that an edit has overtaken would bring the old value back. */
  async function readLines(id: number): Promise<MrpResult[]> {
    await editsSaved()
    const editsBefore = editCount
    const lines = await listMrpResults(id)
    return editCount === editsBefore ? lines.map((line) => shallowReactive(line)) : readLines(id)
  }

  function keepTicks(lines: MrpResult[]): void {
    const open = new Set(lines.flatMap(({ id, status }) => (status === 'NEW' ? id : [])))
    tickedIds.value = tickedIds.value.filter((id) => open.has(id))
  }

  function untick(): void {
    tickedIds.value = []
  }
}
