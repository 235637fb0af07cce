import { Button, Modal } from 'antdv-next'
import { defineComponent, h, watch, type PropType, type VNode, type VNodeChild } from 'vue'
import ReasonField, { type Reason } from '@/components/form/ReasonField.vue'
import { inputScope, provideInputScope, type InputScope } from '@/composables/inputScope'
import { rememberFocus } from '@/utils/focusReturn'
import { translate } from '@/utils/i18n'

export type DialogKind = 'confirm' | 'info' | 'success' | 'warning' | 'error'
export type DialogSettings = Parameters<typeof Modal.confirm>[0] & {
  /** A text field below the content; the dialog writes into this reactive object. */
  reason?: Reason
  /** A third answer, beside yes and no. Whoever waits for one of these gets a no after it. */
  other?: { text: string; onClick: () => void }
}

const shown = new Set<DialogSettings>()

/** What a question says may have to be read first; its parts join these inputs. */
const QuestionContent = defineComponent({
  props: {
    inputs: { type: Object as PropType<InputScope>, required: true },
    content: { type: null as unknown as PropType<DialogSettings['content']>, required: true },
  },
  setup(props) {
    provideInputScope(props.inputs)
    return () => (typeof props.content === 'function' ? (props.content as () => VNodeChild)() : props.content)
  },
})

const isSameText = (one: DialogSettings, other: DialogSettings) =>
  one.title === other.title && one.content === other.content

/**
 * The kit's dialog, answered once: its buttons would still work while it closes, and Cancel while `onOk` runs. The result
 * takes the dialog back as if it had been cancelled.
 */
export function showDialog(kind: DialogKind, settings: DialogSettings): () => void {
  if ([...shown].some((other) => isSameText(settings, other))) {
    settings.onCancel?.()
    return () => undefined
  }
  shown.add(settings)
  const opener = document.activeElement
  const returnFocus = rememberFocus()
  const inputs = inputScope()
  const given = withFocusedAnswer(withReasonField(settings, () => setBusy(false)))
  const { content, okButtonProps } = given
  const dialog = Modal[kind]({
    cancelText: declining(settings),
    ...given,
    ...(content && { content: () => h(QuestionContent, { inputs, content }) }),
    ...(settings.other && { footer: withOther(settings.other, choose) }),
    onOk: agree,
    onCancel: cancel,
    afterClose() {
      stopWaiting()
      settings.afterClose?.()
      // The dialog leaves the page after this. By then the next one may be open.
      setTimeout(() => [opener, document.body].includes(document.activeElement) && returnFocus())
    },
  })

  /** Nobody can agree to what isn't on the screen yet. */
  const stopWaiting = watch(
    inputs.isFilling,
    (isFilling, before) => {
      // The content may have begun already.
      if (isFilling || before) dialog.update({ okButtonProps: { ...okButtonProps, disabled: isFilling } })
    },
    { immediate: true },
  )

  function setBusy(busy: boolean): void {
    if (!shown.has(settings)) return
    dialog.update({
      // Escape would take a typed reason away.
      keyboard: !busy && !settings.reason?.text,
      cancelButtonProps: { ...settings.cancelButtonProps, disabled: busy },
    })
  }

  async function agree(): Promise<void> {
    if (!shown.has(settings)) return
    setBusy(true)
    try {
      await settings.onOk?.()
    } catch (error) {
      setBusy(false)
      throw error
    }
    shown.delete(settings)
  }

  function choose(answer: () => void): void {
    if (!shown.delete(settings)) return
    answer()
    settings.onCancel?.()
    dialog.destroy()
  }

  function cancel(): void {
    if (shown.delete(settings)) settings.onCancel?.()
  }

  return () => {
    if (!shown.has(settings)) return
    cancel()
    dialog.destroy()
  }
}

/**
 * Enter agrees, but not to what can't be undone. Where nothing has the focus yet, the kit gives it to the first button, which is
 * Cancel.
 */
function withFocusedAnswer(settings: DialogSettings): DialogSettings {
  if (settings.autoFocusButton === null) return settings
  const { okType, okButtonProps, cancelButtonProps } = settings
  const focused = { onVnodeMounted: ({ el }: VNode) => (el as HTMLElement).focus() }
  return okType === 'danger' || okButtonProps?.danger
    ? { ...settings, cancelButtonProps: { ...cancelButtonProps, ...focused } }
    : { ...settings, okButtonProps: { ...okButtonProps, ...focused } }
}

/** Beside "Cancel this request?" a button "Cancel" could mean either. */
function declining({ title: given }: DialogSettings): string | undefined {
  const title = typeof given === 'function' ? (given as () => unknown)() : given
  const asksToCancel = typeof title === 'string' && title.startsWith(translate('common.action.cancel'))
  return asksToCancel ? translate('common.action.dontCancel') : undefined
}

const withOther =
  ({ text, onClick }: NonNullable<DialogSettings['other']>, choose: (answer: () => void) => void) =>
  ({ originNode }: { originNode: unknown }) => [
    h(Button, { onClick: () => choose(onClick) }, () => text),
    originNode,
  ]

function withReasonField(
  { reason, other: _other, ...settings }: DialogSettings,
  onTyped: () => void,
): DialogSettings {
  if (!reason) return settings
  const { content } = settings
  function onInput(text: string) {
    const isOther = !text !== !reason!.text
    Object.assign(reason!, { text, error: '' })
    if (isOther) onTyped()
  }
  return {
    width: 480,
    autoFocusButton: null,
    ...settings,
    content: () =>
      h(ReasonField, { ...reason, onInput }, () => (typeof content === 'function' ? content() : content)),
  }
}
