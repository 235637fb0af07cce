/*
 * Mounts the inspection form and drives it through its internal state: a plan applies, a value is
 * entered, the first save is refused, and a second one follows after the plan has gone. It prints
 * the payloads sent, the warnings and whether the entered value is still on the page.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createInspection } from '@/api/mes/inspection'
import { matchInspectionPlan } from '@/api/qms/plan'
import { testRouter } from '@/composables/testing'
import { message } from '@/ui'
import InspectionForm from './InspectionForm.vue'
vi.mock('@/api/mes/inspection')
vi.mock('@/api/qms/plan')
test('T4', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const item = { id: 5, name: '长度', method: 'QUANTITATIVE', lowerLimit: 1, upperLimit: 2, critical: 1 }
  const match = { plan: { id: 1, name: 'P', samplingMode: 'FIXED', items: [item] }, sampleQty: 5, acceptQty: 0, rejectQty: 1 }
  vi.mocked(matchInspectionPlan).mockResolvedValue(match as never)
  vi.mocked(createInspection).mockRejectedValueOnce(Object.assign(new Error('方案已停用'), { code: 400, handled: true })).mockResolvedValue(1 as never)
  const wrapper = mount(InspectionForm, { attachTo: document.body, global: { plugins: [testRouter()], config: { errorHandler: () => undefined } } })
  const vm: any = wrapper.vm
  void vm.openCreate({ materialId: 3, materialLabel: 'M', inspectQty: 100 })
  await flushPromises()
  // Real timers run here, so 500 ms outlast the pause of 300 ms before a plan is asked for.
  await new Promise((r) => setTimeout(r, 500))
  await flushPromises()
  const state = (wrapper.vm.$ as any).setupState
  // 99 lies outside the limits 1 to 2 of a critical item.
  state.form.measuredText = { 长度: '99' }
  await flushPromises()
  // Set before the submit, so that a match asked for after the refusal finds no plan.
  vi.mocked(matchInspectionPlan).mockResolvedValue({ plan: null } as never)
  await state.drawer.submit().catch((e: any) => console.log('refused', e.message))
  await flushPromises(); await new Promise((r) => setTimeout(r, 500)); await flushPromises()
  state.form.sampleQty = 5
  await flushPromises()
  await state.drawer.submit().catch((e: any) => console.log('refused', e.message))
  await flushPromises()
  console.log('T4 sent', JSON.stringify(vi.mocked(createInspection).mock.calls), warning.mock.calls, document.body.textContent?.includes('99'))
})
