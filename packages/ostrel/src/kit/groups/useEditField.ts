import { ref, watch } from 'vue'

export type EditField = ReturnType<typeof useEditField>

/** A field that follows the saved value until the user has changed it. */
export function useEditField(saved: () => string) {
  const text = ref(saved())
  /** What somebody else has saved below the typed text, while the user is asked about it. */
  const theirs = ref<string>()
  let seen = saved()

  watch(
    saved,
    (now, before) => {
      theirs.value = undefined
      if (text.value === before || text.value === now) reset()
    },
    { flush: 'sync' },
  )
  return { text, theirs, isChanged, mayReplace, reset }

  function isChanged() {
    return text.value !== saved()
  }

  /** Refuses once, and shows what a save would replace, when the user hasn't seen it yet. */
  function mayReplace() {
    if (!isChanged() || seen === saved()) return true
    theirs.value = seen = saved()
    return false
  }

  function reset() {
    text.value = seen = saved()
    theirs.value = undefined
  }
}
