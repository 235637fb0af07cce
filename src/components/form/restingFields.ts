import { nextTick, watch, type Ref } from 'vue'

/**
 * While something is saved its fields are inert, so that what was checked is what is sent. The focus waits at what stands
 * around them; after a refusal it is back where it was.
 */
export function useRestingFields(
  fields: Ref<HTMLElement | null | undefined>,
  isResting: () => boolean,
): void {
  let inUse: HTMLElement | null = null
  const around = () => fields.value?.parentElement?.closest<HTMLElement>('[tabindex]')

  async function giveBack(): Promise<void> {
    const field = inUse
    inUse = null
    await nextTick()
    const isWaiting = [document.body, around()].includes(document.activeElement as HTMLElement)
    if (field?.isConnected && isWaiting) field.focus({ preventScroll: true })
  }

  watch(
    isResting,
    (rests) => {
      if (!rests) return void giveBack()
      const active = document.activeElement as HTMLElement | null
      inUse = active && fields.value?.contains(active) ? active : null
      // The field takes in what was typed when it loses the focus.
      if (inUse) around()?.focus({ preventScroll: true })
    },
    { flush: 'sync' },
  )
}
