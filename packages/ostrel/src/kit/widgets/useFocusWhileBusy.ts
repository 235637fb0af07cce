import { nextTick, watch, type Ref } from 'vue'

/**
 * A control that is disabled while a request runs would drop the focus, and with it the dialog's keys. The focus
 * waits on `rest` meanwhile and then returns.
 */
export function useFocusWhileBusy(busy: Ref<boolean>, rest: Readonly<Ref<HTMLElement | null>>): void {
  let control: HTMLElement | undefined
  watch(busy, async (isBusy) => {
    if (isBusy) {
      const focused = document.activeElement as HTMLElement | null
      control = focused ?? undefined
      await nextTick()
      if (control && (control.matches(':disabled') || !control.isConnected)) rest.value?.focus()
    } else {
      await nextTick()
      if (document.activeElement === rest.value) control?.focus({ preventScroll: true })
    }
  })
}
