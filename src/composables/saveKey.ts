import { useEventListener } from '@vueuse/core'
import { onScopeDispose, watch, type Ref } from 'vue'

/** The open forms, the latest on top: only that one answers the keyboard. */
const openForms = new Set<object>()

/** Ctrl+Enter saves the form while it is open. */
export function useSaveKey(
  open: Ref<boolean | undefined>,
  elementOf: () => Element | undefined,
  save: () => unknown,
): void {
  function saveByKeyboard(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.repeat || !(event.ctrlKey || event.metaKey)) return
    if ([...openForms].at(-1) !== open || isElsewhere(event.target)) return
    event.preventDefault()
    void save()
  }

  /** In a dialog above the form, such as a preview or a question. */
  function isElsewhere(target: EventTarget | null): boolean {
    const dialog = target instanceof Element && target.closest('[role=dialog]')
    const element = elementOf()
    return Boolean(dialog && element && !dialog.contains(element))
  }

  watch(
    open,
    (isOpen) => {
      openForms.delete(open)
      if (isOpen) openForms.add(open)
    },
    { flush: 'sync', immediate: true },
  )
  onScopeDispose(() => openForms.delete(open))
  useEventListener('keydown', saveByKeyboard)
}
