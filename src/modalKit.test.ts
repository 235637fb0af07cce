/*
 * Checks when a question may be answered and which button has the focus, with real dialogs in the
 * document. `loadingContent` makes content that reports itself as still loading, `ask` opens the
 * dialog and hands back its two buttons, and the tests then switch the loading off and watch them.
 */
import { flushPromises } from '@vue/test-utils'
import { Modal } from 'antdv-next'
import { defineComponent, h, ref } from 'vue'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { fillsWhile } from './composables/inputScope'
import { showDialog, type DialogSettings } from './modalKit'
import { installFocusReturn } from './utils/focusReturn'

beforeAll(installFocusReturn)
// Waits until the closed dialog has left the page, or `ask` in the next test would also find its
// buttons.
afterEach(async () => {
  Modal.destroyAll()
  await vi.waitFor(() => expect(document.querySelector('.ant-modal-confirm')).toBeNull())
})

/** Answers the buttons, Cancel first. */
function ask(settings: DialogSettings) {
  showDialog('confirm', settings)
  const buttons = document.querySelectorAll<HTMLButtonElement>('.ant-modal-confirm-btns button')
  // The last two are Cancel and OK, since a third answer would stand before them.
  return [...buttons].slice(-2) as [HTMLButtonElement, HTMLButtonElement]
}

function loadingContent(isLate = true) {
  const isLoading = ref(isLate)
  const Notices = defineComponent(() => {
    fillsWhile(isLoading)
    return () => (isLoading.value ? '' : '正在拣货')
  })
  // Each call makes a new `content` function, so `showDialog` doesn't take questions with the same
  // title for one already open.
  return { isLoading, content: () => h(Notices) }
}

test('nobody agrees to a question before it shows what it is about', async () => {
  const { isLoading, content } = loadingContent()
  const onOk = vi.fn()
  const [, button] = ask({ title: '关闭订单？', content, onOk })
  await vi.waitFor(() => expect(button.disabled).toBe(true))
  button.click()
  isLoading.value = false
  await vi.waitFor(() => expect(button.disabled).toBe(false))
  await vi.waitFor(() => expect(document.activeElement).toBe(button))
  // The early click must be lost, not kept until the button works.
  expect([document.body.textContent!.includes('正在拣货'), onOk.mock.calls.length]).toEqual([true, 0])
  button.click()
  await flushPromises()
  expect(onOk).toHaveBeenCalledOnce()
})

test.each([
  { answer: 'yes', at: 1 },
  { answer: 'yes, once the question has been read,', at: 1, isLate: true },
  { answer: 'no to what cannot be undone', at: 0, okType: 'danger' as const },
])('$answer has the focus at once, and never takes it back', async ({ at, isLate = false, okType }) => {
  const { isLoading, content } = loadingContent(isLate)
  const buttons = ask({ title: '关闭订单？', content, okType })
  expect(document.activeElement).toBe(buttons[at])
  // The buttons stand at 0 and 1, so `1 - at` is the one without the focus.
  const other = buttons[1 - at]!
  other.focus()
  isLoading.value = false
  // Gives a late focus call time to happen; checking at once would miss it.
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect([document.activeElement === other, buttons[1].disabled]).toEqual([true, false])
})
