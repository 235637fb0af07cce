import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, watch, type Ref } from 'vue'
import { message } from '@/ui'

/** Only what lies inside the element shows in full screen, so popups and messages go there. */
export function useFullScreen(root: Readonly<Ref<HTMLElement | null>>) {
  const isFull = ref(false)
  const popupHost = () => root.value ?? document.body

  async function toggle(): Promise<void> {
    const change = document.fullscreenElement ? document.exitFullscreen() : root.value?.requestFullscreen?.()
    // A browser that refuses leaves the page as it is.
    await change?.catch(() => undefined)
  }

  useEventListener(document, 'fullscreenchange', () => {
    isFull.value = Boolean(root.value) && document.fullscreenElement === root.value
  })
  watch(isFull, (isOn) => showMessagesIn(isOn ? popupHost() : document.body))
  onScopeDispose(() => isFull.value && showMessagesIn(document.body))

  return { isFull, toggle, popupHost }
}

const showMessagesIn = (host: HTMLElement) => message.config({ getContainer: () => host })
