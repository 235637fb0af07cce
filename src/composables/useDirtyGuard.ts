import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, type ComputedRef, type Ref } from 'vue'
import { confirmDiscard, forms, type GuardedForm } from '@/stores/unsavedForms'
import { markOngoing } from '@/utils/ongoing'

/** Protects a form's changes; the result asks whether the form may close. */
export function useDirtyGuard(
  dirty: Readonly<Ref<boolean>>,
  saving: Readonly<Ref<boolean>>,
  discard: () => void,
): () => Promise<boolean> {
  const form: GuardedForm = { dirty, saving, discard }
  forms.add(form)
  onScopeDispose(() => forms.delete(form))
  // Nothing watches `dirty`: comparing a long document with its saved state would slow every keystroke.
  useEventListener('beforeunload', (event) => {
    if (!dirty.value && !saving.value) return
    event.preventDefault()
    event.returnValue = ''
  })

  return async () => {
    if (saving.value) return false
    return !dirty.value || confirmDiscard()
  }
}

/** For what nobody is asked about when only the page changes, such as files whose upload has failed. */
export function useOngoing(isOngoing: () => boolean): void {
  watch(isOngoing, (is) => markOngoing(isOngoing, is), { immediate: true })
  onScopeDispose(() => markOngoing(isOngoing, false))
}

/** Whether some input differs from what it was at the start, or at the last `markSaved`. */
export function useChanges(input: () => unknown): { dirty: ComputedRef<boolean>; markSaved: () => void } {
  const read = () => JSON.stringify(input())
  const saved = ref(read())
  return {
    dirty: computed(() => read() !== saved.value),
    markSaved: () => void (saved.value = read()),
  }
}
