import { nextTick, watch } from 'vue'
import { rememberFocus } from '@/utils/focusReturn'

/** Gives the focus back at once when something that has opened over the page closes, and not only when it is gone. */
export function useFocusReturn(isOpen: () => boolean | undefined): void {
  let giveBack = () => {}

  watch(
    isOpen,
    async (open, wasOpen) => {
      if (open) giveBack = rememberFocus()
      if (open || !wasOpen) return
      const before = document.activeElement
      // What was open has let go of the focus by then.
      await nextTick()
      const now = document.activeElement
      if (now === before || now === document.body) giveBack()
    },
    { immediate: true },
  )
}
