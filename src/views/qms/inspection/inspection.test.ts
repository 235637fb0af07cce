/*
 * Tests the rules around an inspection form: the verdict on a lot, what is sent, how findings move
 * to another plan, and the lookups of plan, work order and held stock. The API modules are mocked,
 * so the tests set the answers, and for the plan also the moment at which they arrive. The
 * composables are mounted through a helper, as they need a component around them.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { reactive, ref } from 'vue'
import { getWorkOrder, listWorkOrders } from '@/api/mes/wo'
import { listHolds, type StockHoldRow } from '@/api/wms/hold'
import { matchInspectionPlan, type InspectionPlanDetail, type InspectionPlanMatch } from '@/api/qms/plan'
import { listMaterialOptions } from '@/api/wms/material'
import { inputScope } from '@/composables/inputScope'
import { deferred, mountComposable } from '@/composables/testing'
import {
  emptyInspection,
  incomingLot,
  judgeLot,
  toInspectionPayload,
  toInspectionValues,
  unplacedFindings,
  type InspectionValues,
} from './inspectionValues'
import { useOperationLookup } from './useOperationLookup'
import { usePlanMatch } from './usePlanMatch'

vi.mock('@/api/qms/plan')
vi.mock('@/api/mes/wo')
vi.mock('@/api/wms/hold')
vi.mock('@/api/wms/material')

const plan = {
  id: 3,
  items: [
    { id: 1, name: '长度', method: 'QUANTITATIVE' },
    { id: 2, name: '外观', method: 'QUALITATIVE' },
  ],
} as InspectionPlanDetail

// Without Re a single defect fails the lot. With Re 2, one defect passes and two fail, while one
// critical defect fails the lot even at Re 5.
test.each([
  [0, 1, 2, false],
  [0, 2, 2, true],
  [1, 0, 5, true],
  [0, 1, undefined, true],
  [0, 0, undefined, false],
])('%i critical and %i other defects with Re %s fail the lot: %s', (critical, other, rejectQty, fails) => {
  const items = [
    { critical: 1, defects: critical },
    { critical: 0, defects: other },
  ]
  expect(judgeLot(items, rejectQty)).toEqual({ total: critical + other, fails })
})

test('an inspection sends either its findings or its verdict', () => {
  // The type is IQC, so operation 9 must be sent as null. The text for 宽度 has no item in the plan
  // and is left out of the payload.
  const form = {
    ...emptyInspection(),
    woOpId: 9,
    sampleQty: 5,
    defectQty: null,
    measuredText: { 长度: '1 2', 宽度: '3' },
  }
  const byPlan = toInspectionPayload(form, plan)
  expect(byPlan).toMatchObject({
    woOpId: null,
    planId: 3,
    items: [
      { planItemId: 1, measured: [1, 2], defectCount: null },
      { planItemId: 2, measured: null, defectCount: 0 },
    ],
  })
  const manual = toInspectionPayload(form, null)
  expect(manual).toMatchObject({ sampleQty: 5, defectQty: 0, result: 'PASS' })
  // `toMatchObject` ignores extra keys, so the key sets are compared in both directions to show
  // that neither form sends the other's fields.
  expect(Object.keys(byPlan).filter((key) => !(key in manual))).toEqual(['planId', 'items'])
  expect(Object.keys(manual).filter((key) => !(key in byPlan))).toEqual(['sampleQty', 'defectQty', 'result'])
})

test('what was measured stays when the plan is changed, and what has no place any more is named', () => {
  // The ids 91 to 94 differ from the plan's 1 and 2, so only the names can bring findings and
  // items together. Measured values come as an array and as text, and both must survive the way
  // through the form.
  const items = [
    { planItemId: 91, name: '长度', method: 'QUANTITATIVE', measured: [9, 9.1], defectCount: 2 },
    { planItemId: 92, name: '宽度', method: 'QUANTITATIVE', measured: '3', defectCount: 0 },
    { planItemId: 93, name: '划痕', method: 'QUALITATIVE', measured: null, defectCount: 4 },
    { planItemId: 94, name: '气味', method: 'QUALITATIVE', measured: null, defectCount: 0 },
  ]
  const form = toInspectionValues({ planId: 3, items } as never, {} as never)
  expect(toInspectionPayload(form, plan)).toMatchObject({
    items: [{ planItemId: 1, measured: [9, 9.1] }, {}],
  })
  expect(unplacedFindings(form, plan)).toEqual([
    { name: '宽度', found: '3' },
    { name: '划痕', found: '4' },
  ])
  // With no plan, 长度 loses its place as well. 气味 is not reported, since zero defects are no
  // finding.
  expect(unplacedFindings(form, null)).toHaveLength(3)
})

test('the plan is undecided from a change until the answer to that very change', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // One answer for each request: the first comes too late, the second fails, the third serves the
  // retry.
  const answers = [0, 1, 2].map(() => deferred<InspectionPlanMatch>())
  for (const { promise } of answers) vi.mocked(matchInspectionPlan).mockReturnValueOnce(promise)
  // A quantity of 0 makes the lot null, so nothing is asked before the first change.
  const lot = reactive({ type: 'IQC' as const, materialId: 1, lotQty: 0 })
  const { match, state, retry } = mountComposable(() =>
    usePlanMatch(() => (lot.lotQty ? { ...lot } : null)),
  ).result

  lot.lotQty = 5
  // Nothing is awaited in between: the state must change in the same step as the lot, or a form
  // could be submitted with an outdated plan.
  expect(state.value).toBe('waiting')
  await vi.advanceTimersByTimeAsync(300)
  lot.lotQty = 500
  // This answer belongs to quantity 5, but the lot is already at 500, so it must be ignored. The
  // next 300 ms send the second request.
  answers[0]!.resolve({ plan, sampleQty: 5, acceptQty: 0 })
  await vi.advanceTimersByTimeAsync(300)
  expect([state.value, match.value]).toEqual(['waiting', null])

  answers[1]!.reject(new Error('502'))
  await vi.advanceTimersByTimeAsync(0)
  expect(state.value).toBe('failed')

  answers[2]!.resolve({ plan, sampleQty: 50, acceptQty: 1 })
  await retry()
  expect([state.value, match.value?.sampleQty]).toEqual(['settled', 50])
  // Another material discards the match at once, whereas a changed quantity would keep it on show.
  lot.materialId = 2
  expect([state.value, match.value]).toEqual(['waiting', null])
})

test('an operation goes with its work order', async () => {
  // The search for WO1 also finds WO10, and lists it first; only the exact number may count, hence
  // id 2 below.
  vi.mocked(listWorkOrders).mockResolvedValue({
    records: [
      { id: 1, woNo: 'WO10' },
      { id: 2, woNo: 'WO1' },
    ],
  } as never)
  vi.mocked(getWorkOrder).mockResolvedValue({
    materialId: 4,
    ops: [{ id: 7, seq: 10, name: '贴片' }],
  } as never)
  const form = ref<InspectionValues>({ ...emptyInspection(), type: 'FAI' })
  const { options, typeSourceNo, lookUp } = mountComposable(() =>
    useOperationLookup({ form, inputs: inputScope() }, () => true),
  ).result

  typeSourceNo(' WO1')
  lookUp()
  await flushPromises()
  expect(getWorkOrder).toHaveBeenCalledExactlyOnceWith(2)
  expect([options.value, form.value.materialId]).toEqual([[{ value: 7, label: '10 贴片' }], 4])

  form.value.woOpId = 7
  typeSourceNo('WO1')
  expect(form.value.woOpId).toBe(7)
  // The options go before any new lookup, because the number typed is no longer the one that was
  // finished.
  typeSourceNo('WO2')
  expect([options.value, form.value.woOpId]).toEqual([[], null])

  // A corrected number corrects the material that came with it, but not one that was chosen.
  const correct = async (woNo: string, materialId: number) => {
    vi.mocked(getWorkOrder).mockResolvedValue({ materialId, ops: [] } as never)
    typeSourceNo(woNo)
    lookUp()
    await flushPromises()
    return form.value.materialId
  }
  expect(await correct('WO10', 5)).toBe(5)
  form.value.materialId = 9
  expect(await correct('WO1', 4)).toBe(9)

  // A saved draft is opened with its order's material.
  form.value = { ...emptyInspection(), type: 'FAI', sourceNo: 'WO10', materialId: 5 }
  // The order brings the same material as the draft, which makes it the order's own, so the next
  // number may replace it.
  expect(await correct('WO10', 5)).toBe(5)
  expect(await correct('WO1', 4)).toBe(4)
})

test('an inspection is of all that the receipt has on hold, on whichever shelves', async () => {
  const lot = { sourceNo: 'PI1', materialCode: 'MOT-002', batchNo: null }
  const records = [
    { ...lot, qty: 10 },
    { ...lot, qty: '20.5' },
    { ...lot, qty: 5, materialCode: 'MOT-003' },
  ] as StockHoldRow[]
  vi.mocked(listHolds).mockResolvedValue({ records, total: 3 })
  vi.mocked(listMaterialOptions).mockResolvedValue([])
  // 10 and the text 20.5 make 30.5; the 5 of MOT-003 stay out. A missing batch matches a batch of
  // null.
  expect(await incomingLot('PI1', { materialCode: 'MOT-002' })).toMatchObject({ inspectQty: 30.5 })
})
