import { Modal } from 'antdv-next'
import { h } from 'vue'
import ReasonField, { type Reason } from '@/components/form/ReasonField.vue'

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
  const dialog = Modal[kind]({ ...withReasonField(settings), onOk: agree, onCancel: cancel })

  function setBusy(busy: boolean): void {
    if (!shown.has(settings)) return
    dialog.update({ keyboard: !busy, cancelButtonProps: { ...settings.cancelButtonProps, disabled: busy } })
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

function withReasonField({ reason, ...settings }: DialogSettings): DialogSettings {
  if (!reason) return settings
  const { content } = settings
  const onInput = (text: string) => Object.assign(reason, { text, error: '' })
  return {
    width: 480,
    autoFocusButton: null,
    ...settings,
    content: () =>
      h(ReasonField, { ...reason, onInput }, () => (typeof content === 'function' ? content() : content)),
  }
}
