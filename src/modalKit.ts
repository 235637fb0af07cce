import { Modal } from 'antdv-next'
import { h } from 'vue'
import ReasonField, { type Reason } from '@/components/form/ReasonField.vue'
import { translate } from '@/utils/i18n'

export type DialogKind = 'confirm' | 'info' | 'success' | 'warning' | 'error'
export type DialogSettings = Parameters<typeof Modal.confirm>[0] & {
  /** A text field below the content; the dialog writes into this reactive object. */
  reason?: Reason
}

const shown = new Set<DialogSettings>()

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
  const dialog = Modal[kind]({
    cancelText: declining(settings),
    ...withReasonField(settings, () => setBusy(false)),
    onOk: agree,
    onCancel: cancel,
  })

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

  function cancel(): void {
    if (shown.delete(settings)) settings.onCancel?.()
  }

  return () => {
    if (!shown.has(settings)) return
    cancel()
    dialog.destroy()
  }
}

/** Beside "Cancel this request?" a button "Cancel" could mean either. */
function declining({ title }: DialogSettings): string | undefined {
  const asksToCancel = typeof title === 'string' && title.startsWith(translate('common.action.cancel'))
  return asksToCancel ? translate('common.action.dontCancel') : undefined
}

function withReasonField({ reason, ...settings }: DialogSettings, onTyped: () => void): DialogSettings {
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
