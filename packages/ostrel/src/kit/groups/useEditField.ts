import { ref, watch, type Ref } from 'vue'

/** A field that follows the saved value until the user has changed it. */
export function useEditField(saved: () => string): Ref<string> {
  const typed = ref(saved())
  watch(saved, (now, before) => {
    if (typed.value === before) typed.value = now
  })
  return typed
}
