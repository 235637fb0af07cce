/*
 * Checks when the guarded modal closes, when it asks first, and where it puts the focus.
 * `mountWith` wraps it in a page that owns the value and the open state, so a test can touch a
 * field, change the value and try a way out. The answer to the question comes from a mocked
 * `modal.confirm`, and `canLeaveAllForms` shows whether the modal counts as unsaved.
 */
import { mount } from '@vue/test-utils'
import { Checkbox, Input, Select } from 'antdv-next'
import { defineComponent, h, nextTick, ref } from 'vue'
import { beforeEach, expect, it, test, vi } from 'vitest'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { modal } from '@/ui'
import GuardedModal from './GuardedModal'

beforeEach(() => {
  // Dialogs are attached to the body, and the selectors below take the first match, so a leftover
  // dialog would be found instead.
  document.body.innerHTML = ''
})

it('stays open at the second click of a double click, and closes at a click beside it', async () => {
  const onCancel = vi.fn()
  mount(GuardedModal, { props: { open: true, onCancel }, attachTo: document.body })
  await nextTick()
  const around = document.querySelector('.ant-modal-wrap')!
  // `detail` is the browser's count of clicks in a row, so 2 stands for the second half of a
  // double click.
  const click = (detail: number) => {
    around.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail }))
    around.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  }
  click(2)
  expect(onCancel).not.toHaveBeenCalled()
  click(1)
  expect(onCancel).toHaveBeenCalledTimes(1)
})

const around = () => document.querySelector<HTMLElement>('.ant-modal-wrap')!
const closer = () => document.querySelector<HTMLElement>('.ant-modal-close')!
const field = () => document.querySelector<HTMLInputElement>('.ant-modal-body input')!

function clickBeside() {
  around().dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  around().click()
}

/**
 * `change` only sends the event by which the modal notes that a field was touched; the new content
 * comes separately, when the test sets the value to `to`.
 */
const FIELDS = {
  text: {
    content: (value: unknown) => h(Input, { value: value as string }),
    change: () => field().dispatchEvent(new KeyboardEvent('keydown', { bubbles: true })),
    to: '同意',
  },
  choice: {
    content: (value: unknown) =>
      h(Select, { value: value as string, options: [{ value: 'kg', label: '千克' }] }),
    change: () => field().dispatchEvent(new MouseEvent('mousedown', { bubbles: true })),
    to: 'kg',
  },
  tick: {
    content: (value: unknown) => h(Checkbox, { checked: Boolean(value) }),
    change: () => field().dispatchEvent(new MouseEvent('mousedown', { bubbles: true })),
    to: true,
  },
}

function mountWith({ content }: (typeof FIELDS)[keyof typeof FIELDS], settings: object = {}) {
  const value = ref<unknown>()
  const open = ref(true)
  // Closes without a question, so whatever keeps the modal open in a test is the modal's own
  // doing.
  const close = () => (open.value = false)
  const page = defineComponent(
    () => () =>
      h(GuardedModal, { open: open.value, onCancel: close, ...settings }, () => content(value.value)),
  )
  mount(page, { attachTo: document.body })
  return { value, open }
}

test.each(Object.entries(FIELDS))(
  'a %s that was changed is kept until the user agrees',
  async (_kind, kind) => {
    // Declines at first; further down the mock is switched to agree.
    const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
    const { value, open } = mountWith(kind)
    await nextTick()
    kind.change()
    // A field that was touched but still holds the same content doesn't count as changed.
    expect(await canLeaveAllForms()).toBe(true)
    value.value = kind.to
    await nextTick()
    clickBeside()
    // The click beside is dropped without a question, while the closing button below does ask.
    expect([open.value, confirm.mock.calls.length]).toEqual([true, 0])
    closer().click()
    await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce())
    expect([open.value, await canLeaveAllForms()]).toEqual([true, false])
    confirm.mockImplementation((settings) => settings.onOk?.())
    closer().click()
    await vi.waitFor(() => expect(open.value).toBe(false))
  },
)

test('what only filters closes at once', async () => {
  const { value, open } = mountWith(FIELDS.text, { dirty: false })
  await nextTick()
  // The same touch and change as for a guarded field, but `dirty: false` overrules what the fields
  // tell.
  FIELDS.text.change()
  value.value = '苏州'
  await nextTick()
  clickBeside()
  expect(open.value).toBe(false)
})

test('typing can start at once, and Enter means OK where there is nothing to type', async () => {
  for (const [content, focused] of [
    [h(Input), 'ant-input'],
    ['确定？', 'ant-btn-primary'],
  ] as const) {
    const dialog = mount(GuardedModal, {
      props: { open: true },
      slots: { default: () => content },
      attachTo: document.body,
    })
    // The modal waits for an animation frame before it moves the focus, so the check is repeated
    // until it holds.
    await vi.waitFor(() => expect(document.activeElement?.className).toContain(focused))
    // Takes the first dialog away before the second opens, so that the two don't compete for the
    // focus.
    dialog.unmount()
  }
})
