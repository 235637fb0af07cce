import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { expect, it, vi } from 'vitest'
import GuardedModal from './GuardedModal'

it('stays open at the second click of a double click, and closes at a click beside it', async () => {
  const onCancel = vi.fn()
  mount(GuardedModal, { props: { open: true, onCancel }, attachTo: document.body })
  await nextTick()
  const around = document.querySelector('.ant-modal-wrap')!
  const click = (detail: number) => {
    around.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail }))
    around.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  }
  click(2)
  expect(onCancel).not.toHaveBeenCalled()
  click(1)
  expect(onCancel).toHaveBeenCalledTimes(1)
})
