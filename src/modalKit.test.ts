import { flushPromises } from '@vue/test-utils'
import { defineComponent, h, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { fillsWhile } from './composables/inputScope'
import { showDialog } from './modalKit'

test('nobody agrees to a question before it shows what it is about', async () => {
  const isLoading = ref(true)
  const Notices = defineComponent(() => {
    fillsWhile(isLoading)
    return () => (isLoading.value ? '' : '正在拣货')
  })
  const onOk = vi.fn()
  showDialog('confirm', { title: '关闭订单？', content: () => h(Notices), onOk })
  const button = () => document.querySelector<HTMLButtonElement>('.ant-modal-confirm .ant-btn-primary')!
  await vi.waitFor(() => expect(button().disabled).toBe(true))
  button().click()
  isLoading.value = false
  await vi.waitFor(() => expect(button().disabled).toBe(false))
  await vi.waitFor(() => expect(document.activeElement).toBe(button()))
  expect([document.body.textContent!.includes('正在拣货'), onOk.mock.calls.length]).toEqual([true, 0])
  button().click()
  await flushPromises()
  expect(onOk).toHaveBeenCalledOnce()
})
