/*
 * Mounts the picker with both API calls mocked and checks what it asks for, emits and warns about
 * when somebody types, scans or presses Enter. `find` stands for the search by text and `lookUp`
 * for the lookup by barcode; before each test they are set to find both materials and no barcode.
 * Most tests go through `mountPicker`, whose helpers type, press Enter or let the search delay
 * pass, and then compare the emitted events.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { getMaterialByBarcode, listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { deferred } from '@/composables/testing'
import { message } from '@/ui'
import MaterialSelect from './MaterialSelect.vue'

// Vitest hoists this above the imports, so the component gets the same mocks as the tests.
vi.mock('@/api/wms/material', () => ({ getMaterialByBarcode: vi.fn(), listMaterialOptions: vi.fn() }))

/**
 * Only id 1 has a spec, so the labels cover both forms: "SCR-1 螺丝（M3）" and "SCR-2 螺丝".
 */
const material = (id: number, code: string, barcode: string | null = null) =>
  ({ id, code, name: '螺丝', spec: id === 1 ? 'M3' : '', unit: '个', barcode }) as MaterialOption
const screw = material(1, 'SCR-1', '6901')
const bolt = material(2, 'SCR-2', '6902')

const find = vi.mocked(listMaterialOptions)
const lookUp = vi.mocked(getMaterialByBarcode)

beforeEach(() => {
  // The tests don't unmount what they attach, and one reads options from the whole document, so
  // leftovers would mix in.
  document.body.innerHTML = ''
  find.mockReset().mockResolvedValue([screw, bolt])
  lookUp.mockReset().mockResolvedValue(null)
  // Just these two are faked: the search delay moves by hand while promises settle as usual. The
  // returned function runs after each test.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  return () => vi.useRealTimers()
})

async function mountPicker(props: InstanceType<typeof MaterialSelect>['$props'] = {}) {
  const wrapper = mount(MaterialSelect, { props, attachTo: document.body })
  wrapper.get('input').element.focus()
  await flushPromises()
  // Forgets any search that the focus set off, so that tests count their own; the mocked answers
  // stay.
  find.mockClear()
  const input = () => wrapper.get('input')
  return {
    wrapper,
    type: (text: string) => input().setValue(text),
    async enter() {
      await input().trigger('keydown', { key: 'Enter', which: 13, keyCode: 13 })
      await flushPromises()
    },
    async pause() {
      vi.advanceTimersByTime(300)
      await flushPromises()
    },
    picks: () => wrapper.emitted('select')?.map(([event]) => event) ?? [],
  }
}

test('nothing is asked before somebody comes, and a saved line shows its own text', () => {
  const wrapper = mount(MaterialSelect, { props: { value: 77, label: 'OLD-7 停用的物料' } })
  expect(wrapper.text()).toContain('OLD-7 停用的物料')
  expect(find).not.toHaveBeenCalled()
})

test('a scanner needs one request: the pack that was scanned comes with its unit', async () => {
  lookUp.mockResolvedValue({ material: screw, unit: '箱', ratio: '12.0000' as unknown as number })
  const { type, enter, pause, picks, wrapper } = await mountPicker()
  await type('690112')
  await enter()
  // Lets the delay pass after Enter, to show that no search for the typed text is still waiting.
  await pause()
  expect(lookUp).toHaveBeenCalledExactlyOnceWith('690112')
  expect(find).not.toHaveBeenCalled()
  expect(wrapper.emitted('update:value')).toEqual([[1]])
  // The ratio came as the text "12.0000" and must be emitted as the number 12.
  const scanned = { scanUnit: '箱', scanRatio: 12, chosenAt: expect.any(Number) }
  expect(picks()).toEqual([{ ...screw, label: 'SCR-1 螺丝（M3）', ...scanned }])
  expect(wrapper.element.contains(document.activeElement)).toBe(false)
})

test('a pack of the chosen material is told as such, and empties nothing', async () => {
  const hit = { material: screw, unit: '箱', ratio: 12 }
  lookUp.mockResolvedValue(hit)
  // The chosen value 1 is the id of the scanned material, so a `pack` event is due in place of
  // `select`.
  const { type, enter, picks, wrapper } = await mountPicker({ value: 1, label: 'SCR-1' })
  await type('690112')
  await enter()
  expect(wrapper.emitted('pack')).toEqual([[hit]])
  expect(picks()).toEqual([])
})

test('a barcode that is typed slowly is picked by the search itself', async () => {
  const { type, pause, picks } = await mountPicker()
  await type('690')
  // After 200 ms the first text must not have been searched yet; the next input starts the wait
  // again, and 300 ms more are enough for "6902" alone.
  vi.advanceTimersByTime(200)
  await type('6902')
  await pause()
  expect(find).toHaveBeenCalledExactlyOnceWith('6902')
  // The search returns both materials; the second is taken because its barcode equals the text.
  expect(picks()).toEqual([{ ...bolt, label: 'SCR-2 螺丝', scanUnit: null, scanRatio: null }])
})

test('a name with Enter searches at once; what nobody knows is said and changes nothing', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { type, enter, picks } = await mountPicker({ value: 1 })
  await type('螺')
  await enter()
  // Two materials match and no list was open before Enter, so nothing is picked and nothing is
  // warned of.
  expect(find).toHaveBeenCalledExactlyOnceWith('螺')
  expect(warning).not.toHaveBeenCalled()
  find.mockResolvedValue([])
  await type('螺帽')
  await enter()
  expect(warning).toHaveBeenCalledWith('没有找到编码、名称或条码为「螺帽」的物料')
  expect(picks()).toEqual([])
})

test('Enter takes the first match of a search, not what was chosen before', async () => {
  find.mockResolvedValue([bolt])
  const { type, enter, pause, wrapper, picks } = await mountPicker({ value: 1, label: 'SCR-1' })
  await type('SCR')
  // Here the list has arrived before Enter, which therefore takes its first option.
  await pause()
  await enter()
  expect(wrapper.emitted('update:value')).toEqual([[2]])
  expect(picks()).toEqual([{ ...bolt, label: 'SCR-2 螺丝' }])
})

test('a slow older answer changes nothing', async () => {
  const slow = deferred<MaterialOption[]>()
  const { type, pause } = await mountPicker()
  // The first search gets the promise that stays open, the second gets its answer at once.
  find.mockReturnValueOnce(slow.promise).mockResolvedValue([bolt])
  await type('a')
  await pause()
  await type('ab')
  await pause()
  slow.resolve([screw])
  await flushPromises()
  const shown = [...document.querySelectorAll('.ant-select-item-option')].map((option) => option.textContent)
  expect(shown).toEqual(['SCR-2 螺丝'])
})

test('the camera names a material that is switched off, and does not take it', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { wrapper, picks } = await mountPicker()
  // The first round finds a material with status 0, the second finds none; the search is empty in
  // both, so the warnings differ by the lookup alone.
  for (const material of [{ ...screw, status: 0 }, undefined]) {
    lookUp.mockResolvedValueOnce(material ? { material } : null)
    find.mockResolvedValue([])
    wrapper.getComponent({ name: 'CameraScanButton' }).vm.$emit('scan', '6901')
    await flushPromises()
  }
  expect(warning.mock.calls).toEqual([
    ['「SCR-1 螺丝（M3）」已停用，请选择其他物料'],
    ['没有找到编码、名称或条码为「6901」的物料'],
  ])
  expect(picks()).toEqual([])
})
