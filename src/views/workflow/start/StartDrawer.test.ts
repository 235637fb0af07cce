/*
 * Tests the drawer in which a user fills in and submits a new request. `start` mounts it, opens it
 * for a model key and returns helpers to type, press buttons and open another process. The tests
 * follow what was entered through a failed request, a cancelled close and a withdrawn process.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { getStartModel, startInstance } from '@/api/workflow/instance'
import { testRouter } from '@/composables/testing'
import { modal } from '@/ui'
import StartDrawer from './StartDrawer.vue'

vi.mock('@/api/workflow/instance')

const reason = { field: 'reason', label: '事由', type: 'INPUT', required: true, placeholder: '' } as const

beforeEach(() => {
  vi.resetAllMocks()
  // The key `bare` stands for a process without a form; other keys get one required field.
  vi.mocked(getStartModel).mockImplementation(async (modelKey) => ({
    modelKey,
    name: modelKey,
    form: modelKey === 'bare' ? [] : [reason],
  }))
})

async function start(modelKey: string) {
  const wrapper = mount(StartDrawer, { global: { plugins: [testRouter()] }, attachTo: document.body })
  // A failed submission rejects inside a click handler; without this handler Vue would pass the
  // error on and the test run could fail over it.
  wrapper.vm.$.appContext.config.errorHandler = () => undefined
  const open = async (key: string) => {
    await wrapper.vm.start(key)
    await flushPromises()
  }
  const press = async (text: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.ant-drawer button')]
    buttons.find((button) => button.textContent!.replace(/\s/g, '') === text)!.click()
    await flushPromises()
  }
  // Looked up on each call, since opening another process may render a new input.
  const input = () => document.querySelector<HTMLInputElement>('.ant-drawer form input')!
  const type = async (text: string) => {
    input().value = text
    input().dispatchEvent(new Event('input'))
    await flushPromises()
  }
  await open(modelKey)
  return { open, press, input, type, isOpen: () => Boolean(document.querySelector('.ant-drawer-open')) }
}

it('keeps what was entered until the request is in, and begins the next one empty', async () => {
  // Only the first request fails, so the third press can succeed with the same text.
  vi.mocked(startInstance).mockRejectedValueOnce(new Error('offline'))
  const { open, press, input, type } = await start('seal')
  await press('提交审批')
  // The required field is still empty, so nothing may be sent.
  expect(startInstance).not.toHaveBeenCalled()
  await type('盖章')
  await press('提交审批')
  expect(input().value).toBe('盖章')
  await press('提交审批')
  expect(startInstance).toHaveBeenLastCalledWith({ modelKey: 'seal', formData: { reason: '盖章' } })

  await open('visit')
  // The text 盖章 belonged to the finished request and must not show up in the next one.
  expect(input().value).toBe('')
})

it('asks before it throws away what was entered', async () => {
  // Answers the question with Cancel, so the drawer and its text have to stay.
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
  const { press, input, type } = await start('seal')
  await type('盖章')
  await press('取消')
  expect(confirm).toHaveBeenCalledOnce()
  expect(input().value).toBe('盖章')
})

it('submits a process without a form at once', async () => {
  const { press } = await start('bare')
  await press('提交审批')
  expect(startInstance).toHaveBeenCalledWith({ modelKey: 'bare', formData: {} })
})

it('leaves what was entered in sight when the process is withdrawn meanwhile', async () => {
  const { press, input, type } = await start('seal')
  await type('盖章')
  const gone = Object.assign(new Error('流程不存在'), { code: 404, handled: true })
  // The process could still be opened and vanishes only now. Submitting asks for the model again
  // and meets the 404, so no request is sent and the text remains to be copied.
  vi.mocked(getStartModel).mockRejectedValue(gone)
  await press('提交审批')
  expect(startInstance).not.toHaveBeenCalled()
  expect(input().value).toBe('盖章')
})
