/*
 * Checks how material forms turn stored data into form values and back into a payload, how plans
 * are put into words, how new variants are counted, and how the dialog for alternate units
 * validates and saves. The form and text tests call plain functions with literal data. The dialog
 * tests mount the component in the document, with reading and saving of units replaced by mocks.
 * The save mock is not reset here, so a check that nothing was saved relies on no earlier save.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it, test, vi } from 'vitest'
import type { MaterialPlan, MaterialPlanDetail } from '@/api/mes/material'
import { listMaterialUnits, saveMaterialUnits, type Material } from '@/api/wms/material'
import { modal } from '@/ui'
import {
  emptyMaterial,
  materialFields,
  materialPayload,
  planFields,
  planPayload,
  type MaterialFields,
} from './formFields'
import MaterialUnitsModal from './MaterialUnitsModal.vue'
import { leadTimeText, planRules } from './planTexts'
import { countNewVariants } from './variantChoices'

// Replaces just the two unit calls; the other exports of the module stay real.
vi.mock('@/api/wms/material', async (original) => ({
  ...(await original<object>()),
  listMaterialUnits: vi.fn(),
  saveMaterialUnits: vi.fn(),
}))

describe('what the form sends', () => {
  const payloadOf = (values: Partial<MaterialFields>) => materialPayload({ ...emptyMaterial(), ...values })

  // The round trip has to keep four decimals and a stored 0, which must not turn into null.
  // Numbers that arrive as texts go out as numbers: '12.5000' becomes 12.5.
  it('keeps every stored number as it was, also when the server writes texts', () => {
    const stored = {
      ...payloadOf({ code: 'A', refCost: 0.0001, wholesalePrice8: 1234567.8912, reorderQty: 0 }),
      safetyStock: '12.5000',
      retailPrice: '0.3000',
    }
    const form = { ...emptyMaterial(), ...materialFields(stored as unknown as Material) }
    expect(materialPayload(form)).toEqual({ ...stored, safetyStock: 12.5, retailPrice: 0.3 })
  })

  // The location 8 is dropped because no warehouse is set, and kept once warehouse 2 goes with it.
  // The barcode loses its outer blanks.
  it('leaves out what belongs to the server, and a location without a warehouse', () => {
    const fetched = { id: 3, status: 0, isTemplate: 1, barcode: ' 69 ', defaultLocationId: 8 }
    const payload = payloadOf(fetched as Partial<MaterialFields>)
    expect(payload).toMatchObject({ barcode: '69', defaultWarehouseId: null, defaultLocationId: null })
    expect(Object.keys(payload)).not.toEqual(expect.arrayContaining(['status']))
    expect(payloadOf({ defaultWarehouseId: 2, defaultLocationId: 8 }).defaultLocationId).toBe(8)
  })

  it('sends no substitutes for a phantom, and nothing in place of empty planning values', () => {
    const plan = {
      supplyType: null,
      leadDays: 3,
      minLot: '0.5000',
      lotMultiple: null,
      overIssueRate: '2.50',
      substitutes: [
        {
          substituteId: 9,
          substituteCode: 'B',
          substituteName: '乙',
          ratio: '1.5',
          priority: 1,
          remark: null,
        },
      ],
    }
    // A lot multiple of 0 in the form stands for an empty value and goes out as null. The label 'B
    // 乙' is joined from code and name for display, and the payload leaves it out again.
    const form = { ...emptyMaterial(), ...planFields(plan as unknown as MaterialPlanDetail), lotMultiple: 0 }
    expect(form.substitutes[0]!.label).toBe('B 乙')
    expect(planPayload(form)).toEqual({
      supplyType: null,
      leadDays: 3,
      minLot: 0.5,
      lotMultiple: null,
      overIssueRate: 2.5,
      fqcRequired: 0,
      planner: null,
      substitutes: [{ substituteId: 9, ratio: 1.5, priority: 1, remark: null }],
    })
    // The same form still holds its substitute; the supply type alone empties the list that is
    // sent.
    expect(planPayload({ ...form, supplyType: 'PHANTOM' }).substitutes).toEqual([])
  })
})

test('plans in words', () => {
  const plan = { leadDays: null, minLot: 1000, lotMultiple: null, overIssueRate: 2.5, substituteCount: 1 }
  expect(planRules(plan as MaterialPlan)).toEqual(['最小批量 1,000', '超领 2.5%', '替代料 1 个'])
  // BOM days of 5 are present in all four cases, so the '-' for a bought material shows that they
  // count only for one that is made. Own lead days of 0 are a value and win over the 5.
  const leadTime = (values: object) =>
    leadTimeText({ leadDays: null, bomLeadDays: 5, ...values } as MaterialPlan)
  expect(leadTime({ leadDays: 0 })).toBe('0 天')
  expect(leadTime({ effectiveSupplyType: 'MAKE' })).toBe('5 天（BOM）')
  expect(leadTime({ effectiveSupplyType: 'OUTSOURCE', supplierLeadDays: 7 })).toBe('7 天（供货价格）')
  expect(leadTime({ effectiveSupplyType: 'BUY', supplierLeadDays: null })).toBe('-')
})

test.each([
  [[], 0],
  [[[1, 2, 3], []], 0],
  [
    [
      [1, 2, 3],
      [10, 11, 12, 13],
    ],
    10,
  ],
  [[[1, 2], [10, 11], [20]], 4],
])('the choices %j add %d variants to two that exist', (choices, count) => {
  // Both variants match the 3 × 4 choices, as 1 with 10 and 1 with 11, so 12 - 2 = 10 are new.
  // With three attributes neither matches, having two values only, and all 2 × 2 × 1 = 4 count.
  // The swapped keys of the second variant make no difference.
  const variants = [{ values: { 5: 1, 6: 10 } }, { values: { 6: 11, 5: 1 } }]
  expect(countNewVariants(choices, variants)).toBe(count)
})

const screw = { id: 4, code: 'M1', name: '螺丝', unit: '个' }

test('alternate units: what contradicts itself is named, the rest replaces the list', async () => {
  vi.mocked(listMaterialUnits).mockResolvedValue([{ unit: '盒', ratio: 10, barcode: null }])
  const wrapper = mount(MaterialUnitsModal, { props: { editable: true }, attachTo: document.body })
  await wrapper.vm.open(screw)
  await flushPromises()
  const dialog = document.querySelector('[role=dialog]')!
  const click = async (selector: string, position = 0) => {
    dialog.querySelectorAll<HTMLElement>(selector)[position]!.click()
    await flushPromises()
  }
  const write = async (label: string, ...texts: string[]) => {
    const inputs = dialog.querySelectorAll<HTMLInputElement>(`[aria-label=${label}]`)
    texts.forEach((text, index) => {
      inputs[index]!.value = text
      inputs[index]!.dispatchEvent(new Event('input'))
    })
    await flushPromises()
  }
  const errors = () =>
    [...dialog.querySelectorAll('.ant-form-item-explain-error')].map((error) => error.textContent)

  // Two rows are added to the stored one, which already has the ratio 10.
  await click('.ant-btn-dashed')
  await click('.ant-btn-dashed')
  await write('辅助单位', '盒 ', '盒', ' 个 ')
  await click('.ant-btn-primary')
  // Names are compared without outer blanks. The first row has one message, the duplicate; the
  // second and third have two each, as their ratio is missing as well.
  await vi.waitFor(() =>
    expect(errors()).toEqual(['单位重复', '单位重复', '请填写换算率', '不能与基本单位相同', '请填写换算率']),
  )
  expect(saveMaterialUnits).not.toHaveBeenCalled()

  // Answers a confirmation with OK at once, so that deleting a row needs no second click.
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => {
    void onOk?.()
    return () => undefined
  })
  await click('[aria-label=删除行]', 1)
  // With its twin gone, the first row loses its message without another attempt to save.
  await vi.waitFor(() => expect(errors()).toEqual(['不能与基本单位相同', '请填写换算率']))
  await write('辅助单位', '盒 ', '箱')
  await write('换算率', '10', '0')
  await write('条码', '', ' 6901 ')
  await click('.ant-btn-primary')
  // A ratio of 0 is refused like a missing one, which leaves one message; 0.5 passes below.
  await vi.waitFor(() => expect(errors()).toHaveLength(1))
  expect(saveMaterialUnits).not.toHaveBeenCalled()
  await write('换算率', '10', '0.5')
  await click('.ant-btn-primary')
  await vi.waitFor(() => expect(saveMaterialUnits).toHaveBeenCalled())
  // The whole list is sent, including the row that was stored before. An empty barcode becomes
  // null, and outer blanks are cut from names and barcodes.
  expect(saveMaterialUnits).toHaveBeenCalledWith(4, [
    { unit: '盒', ratio: 10, barcode: null },
    { unit: '箱', ratio: 0.5, barcode: '6901' },
  ])
  expect(wrapper.emitted('saved')).toHaveLength(1)
})

// Saving replaces the list, so a dialog that failed to load must not offer it: stored units would
// be lost. The error reaches the caller of open, and no primary button is shown.
test('alternate units that could not be read are not replaced', async () => {
  vi.mocked(listMaterialUnits).mockRejectedValue(new Error('offline'))
  const wrapper = mount(MaterialUnitsModal, {
    props: { editable: true },
    attachTo: document.body,
  })
  await expect(wrapper.vm.open(screw)).rejects.toThrow('offline')
  await flushPromises()
  expect(document.querySelector('[role=dialog] .ant-btn-primary')).toBeNull()
})
