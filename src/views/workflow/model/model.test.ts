/*
 * Tests the list page of process models: publishing from the row menu, editing the basic data, and
 * what a built-in process offers. The API is mocked and the designer replaced by a stub, so a test
 * sees only the props that the page hands to it. `open` mounts the page with two models and
 * returns helpers to find a row and to choose an entry from the menu of 请假.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import {
  deleteProcessModels,
  deployProcessModel,
  getProcessModel,
  listProcessModels,
  updateProcessModel,
  type ProcessModel,
} from '@/api/workflow/model'
import { testRouter } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { modal } from '@/ui'
import { createDefaultFlow } from '@/utils/workflow/design'
import ModelPage from './index.vue'

vi.mock('@/api/workflow/model')
vi.mock('@/api/system/dict', () => ({ getDictData: async () => [] }))

const leave: ProcessModel = { id: 7, modelKey: 'leave', name: '请假', sort: 0, status: 1, designed: true }
/**
 * A `businessName` is what sets this one apart as built-in; it has no `version` either, so it was
 * never published.
 */
const orders: ProcessModel = { ...leave, id: 8, name: '销售订单', businessName: '销售订单' }

beforeEach(() => {
  vi.resetAllMocks()
  vi.spyOn(useUserStore(), 'hasPerm').mockReturnValue(true)
  vi.mocked(listProcessModels).mockResolvedValue({ records: [leave, orders], total: 2 })
})

async function open() {
  const ModelDesigner = { name: 'ModelDesigner', props: ['open', 'modelId'], template: '<i />' }
  const page = mount(ModelPage, {
    global: { plugins: [testRouter()], stubs: { ModelDesigner } },
    attachTo: document.body,
  })
  await flushPromises()
  const row = (name: string) => page.findAll('tbody tr').find((each) => each.text().includes(name))!
  const choose = async (text: string) => {
    // The last button of the row opens its menu. The entries are looked up in the whole document,
    // and only once they have appeared.
    await row('请假').findAll('button').at(-1)!.trigger('click')
    await vi.waitFor(() => expect(document.querySelector('[role=menuitem]')).toBeTruthy())
    const items = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')]
    items.find((item) => item.textContent!.includes(text))!.click()
    await flushPromises()
  }
  return { page, row, choose }
}

it('publishes no stored design that could not be saved today, and leads to the designer instead', async () => {
  const asked: string[] = []
  // Agrees to each question and notes its title, which may be a string or a function returning
  // one.
  vi.spyOn(modal, 'confirm').mockImplementation((settings) => {
    const { title } = settings as { title: unknown }
    asked.push(String(typeof title === 'function' ? title() : title))
    void settings.onOk?.()
    return undefined as never
  })
  // The default flow has an approver with nobody chosen, so it fails validation although it is
  // stored.
  vi.mocked(getProcessModel).mockResolvedValue({ ...leave, flow: createDefaultFlow() })
  const { page, choose } = await open()
  await choose('发布')
  expect(deployProcessModel).not.toHaveBeenCalled()
  // The first title asks whether to publish, the second names the refusal. Agreeing to that one
  // opens the designer on model 7.
  expect(asked).toEqual(['发布「请假」？', '「请假」的设计存在以下问题，不能发布'])
  expect(page.findComponent({ name: 'ModelDesigner' }).props()).toEqual({ open: true, modelId: 7 })

  const flow = createDefaultFlow()
  // INITIATOR needs no ids, so the same flow now passes and is published.
  flow.next!.assignee!.type = 'INITIATOR'
  vi.mocked(getProcessModel).mockResolvedValue({ ...leave, flow })
  await choose('发布')
  expect(deployProcessModel).toHaveBeenCalledWith(7)
})

it('saves that a category was taken away', async () => {
  vi.mocked(getProcessModel).mockResolvedValue({ ...leave, category: 'HR' })
  const { page, row } = await open()
  const edit = row('请假')
    .findAll('button')
    .find((button) => button.text() === '编辑')!
  await edit.trigger('click')
  await flushPromises()
  const form = page.findComponent({ name: 'FormDrawer' })
  // A cleared select reports undefined, which JSON would leave out of the request, and the server
  // couldn't tell that the category was removed. Hence the explicit null expected below.
  form.findAllComponents({ name: 'ASelect' })[0]!.vm.$emit('update:value', undefined)
  form.vm.drawer.submit()
  await vi.waitFor(() => expect(updateProcessModel).toHaveBeenCalled())
  expect(vi.mocked(updateProcessModel).mock.lastCall).toEqual([
    7,
    expect.objectContaining({ category: null }),
  ])
})

it('offers only the design of a built-in process', async () => {
  const { row } = await open()
  const buttons = row('销售订单').findAll('button')
  expect(buttons.map((button) => button.text())).toEqual(['设计'])
  // The row's input is locked as well, so nothing but the design can be changed from here.
  expect(row('销售订单').find('input').element.disabled).toBe(true)
  expect(row('销售订单').text()).toContain('待发布')
  expect(deleteProcessModels).not.toHaveBeenCalled()
})
