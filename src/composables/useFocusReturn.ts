import { nextTick, watch } from 'vue'

/** Gives the focus back to where it was before something opened over the page. */
export function useFocusReturn(isOpen: () => boolean | undefined): void {
  let opener: Element | null = null

  async function giveBack() {
    const before = document.activeElement
    // What was open has let go of the focus by then.
    await nextTick()
    const now = document.activeElement
    if (now !== before && now !== document.body) return
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    opener = null
  }

  watch(
    isOpen,
    (open, wasOpen) => {
      if (open) opener = document.activeElement
      else if (wasOpen) void giveBack()
    },
    { immediate: true },
  )
}
