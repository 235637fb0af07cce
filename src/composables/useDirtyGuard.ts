import { onScopeDispose, watchEffect, type Ref } from 'vue'
import { confirmDiscard, forms, type GuardedForm } from '@/stores/unsavedForms'

export { canLeaveAllForms, confirmDiscard } from '@/stores/unsavedForms'

function askBeforeUnload(event: BeforeUnloadEvent): void {
  event.preventDefault()
  event.returnValue = ''
}

/** Protects a form's changes; the result asks whether the form may close. */
export function useDirtyGuard(
  dirty: Readonly<Ref<boolean>>,
  saving: Readonly<Ref<boolean>>,
  discard: () => void,
): () => Promise<boolean> {
  const form: GuardedForm = { dirty, saving, discard }
  // One listener per form: the browser keeps a page with such a listener out of its back-forward cache.
  const listener = (event: BeforeUnloadEvent) => askBeforeUnload(event)
  forms.add(form)
  watchEffect(() => {
    if (dirty.value || saving.value) addEventListener('beforeunload', listener)
    else removeEventListener('beforeunload', listener)
  })
  onScopeDispose(() => {
    forms.delete(form)
    removeEventListener('beforeunload', listener)
  })

  return async () => {
    if (saving.value) return false
    return !dirty.value || confirmDiscard()
  }
}
