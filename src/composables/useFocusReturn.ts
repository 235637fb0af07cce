import { useTimeoutFn } from '@vueuse/core'
import { nextTick, watch } from 'vue'
import { rememberFocus } from '@/utils/focusReturn'

/** Gives the focus back to where it was before something opened over the page. */
export function useFocusReturn(isOpen: () => boolean | undefined): void {
  let focusOpener = () => {}
  // The question whether to discard input closes later, and gives the focus to a field that is gone by then.
  const { start: lookAgain } = useTimeoutFn(
    () => document.activeElement === document.body && focusOpener(),
    500,
    { immediate: false },
  )

  async function giveBack() {
    const before = document.activeElement
    // What was open has let go of the focus by then.
    await nextTick()
    const now = document.activeElement
    if (now !== before && now !== document.body) return
    focusOpener()
    lookAgain()
  }

  watch(
    isOpen,
    (open, wasOpen) => {
      if (open) focusOpener = rememberFocus()
      else if (wasOpen) void giveBack()
    },
    { immediate: true },
  )
}
