/*
 * Checks that a status switch only changes anything after a confirmation. A click opens the
 * question; its onOk calls the api, then shows the message and emits the new status. A value of
 * null counts as off and leads to 1.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { message, modal } from '@/ui'
import StatusSwitch from './StatusSwitch.vue'

test.each([
  [1, 0, '确认停用', '确定要停用「甲」吗？', '已停用'],
  [0, 1, '确认启用', '确定要启用「甲」吗？', '已启用'],
  [null, 1, '确认启用', '确定要启用「甲」吗？', '已启用'],
])('a switch on %o asks before it sets %i', async (value, status, title, content, done) => {
  // The mocked dialog never appears, so the test runs onOk itself, first with a refused call and
  // then with a successful one.
  const confirm = vi.spyOn(modal, 'confirm').mockReturnValue(undefined as never)
  const toast = vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  const api = vi.fn(async (_status: number) => undefined)
  const toggle = mount(StatusSwitch, { props: { value, name: '甲', api } })
  await toggle.find('button').trigger('click')
  const isOn = () => toggle.find('button').attributes('aria-checked')
  expect(isOn()).toBe(String(value === 1))
  expect(api).not.toHaveBeenCalled()
  const question = confirm.mock.calls[0]![0]!
  const said =
    typeof question.content === 'function' ? (question.content as () => unknown)() : question.content
  expect([question.title, [said].flat()[0]]).toEqual([title, content])

  api.mockRejectedValueOnce(new Error('refused'))
  // The failure has to pass through onOk, and neither message nor event may follow.
  await expect(question.onOk?.()).rejects.toThrow('refused')
  expect(toast).not.toHaveBeenCalled()
  expect(toggle.emitted('changed')).toBeUndefined()

  await question.onOk?.()
  await flushPromises()
  expect(api).toHaveBeenLastCalledWith(status)
  expect(toast).toHaveBeenCalledWith(done)
  expect(toggle.emitted('changed')).toEqual([[status]])
})
