import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { message, modal } from '@/ui'
import { deferred } from './testing'
import { useAction } from './useAction'

const toast = vi.spyOn(message, 'success')

beforeEach(() => {
  vi.clearAllMocks()
  document.body.innerHTML = ''
})

async function click(label: string): Promise<void> {
  const buttons = [...document.querySelectorAll<HTMLElement>('.ant-modal-confirm-btns button')]
  buttons.find((button) => button.textContent?.replace(/\s/g, '') === label)!.click()
  await flushPromises()
}

test('runs at once without a question, toasts, reloads and then gives the result', async () => {
  const order: string[] = []
  const loading = ref(false)
  const reload = vi.fn(async () => void order.push(`reload ${loading.value}`))
  const approve = useAction(async (id: number, note: string) => `${id}${note}`, {
    confirm: () => undefined,
    successKey: (result) => `好 ${result}`,
    reload,
    loading,
  })
  expect(await approve(3, 'x')).toBe('3x')
  expect(toast).toHaveBeenCalledWith('好 3x')
  expect(reload).toHaveBeenCalledWith('3x', 3, 'x')
  expect([...order, loading.value]).toEqual(['reload true', false])
})

test.each([
  [undefined, ['操作成功']],
  ['common.msg.saveSuccess', ['保存成功']],
  [null, []],
  [() => '', []],
])('the toast for successKey %s', async (successKey, texts) => {
  await useAction(async () => 1, { successKey })()
  expect(toast.mock.calls.flat()).toEqual(texts)
})

test('a failed call toasts nothing, reloads nothing and rejects', async () => {
  const reload = vi.fn()
  const loading = ref(false)
  const run = useAction(() => Promise.reject(new Error('refused')), { reload, loading })
  await expect(run()).rejects.toThrow('refused')
  expect([toast.mock.calls.length, reload.mock.calls.length, loading.value]).toEqual([0, 0, false])
})

test('the dialog stays open after a failure, so that the user can try again or cancel', async () => {
  const failure = Object.assign(new Error('refused'), { handled: true })
  const ignore = (event: PromiseRejectionEvent) => event.preventDefault()
  process.on('unhandledRejection', ignore as never)
  const loading = ref(false)
  const answer = deferred<string>()
  const call = vi.fn((_: number) => answer.promise).mockRejectedValueOnce(failure)
  const remove = useAction(call, { confirm: (id) => `删除 ${id}？`, loading })
  const done = vi.fn()
  void remove(5).then(done)
  await flushPromises()
  expect(document.body.textContent).toContain('删除 5？')
  expect(loading.value).toBe(false)
  await click('确定')
  expect(done).not.toHaveBeenCalled()
  await click('确定')
  expect(loading.value).toBe(true)
  answer.resolve('好')
  await flushPromises()
  expect(done).toHaveBeenCalledWith('好')
  process.off('unhandledRejection', ignore as never)
})

test('cancelling runs nothing', async () => {
  const call = vi.fn(async () => 1)
  const done = vi.fn()
  void useAction(call, { confirm: { title: '关闭订单？' } })().then(done)
  await flushPromises()
  await click('取消')
  expect(done).toHaveBeenCalledWith(undefined)
  expect(call).not.toHaveBeenCalled()
})
