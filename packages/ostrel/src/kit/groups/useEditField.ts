import { ref, watch } from 'vue'

/** A field that follows the saved value until the user has changed it. */
export function useEditField(saved: () => string) {
  const text = ref(saved())
  watch(saved, (now, before) => {
    if (text.value === before) text.value = now
  })
  return {
    text,
    isChanged: () => text.value !== saved(),
    reset: () => void (text.value = saved()),
  }
}
