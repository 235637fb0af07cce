import { ref, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { whenIdle } from '@/utils/idle'

/** The home page's own requests go first. */
const PAUSE = 400

/** Turns true once, when the user rests on the home page: the time to prepare the first list. */
export function useWarmUp(): Ref<boolean> {
  const route = useRoute()
  const warming = ref(false)
  const stop = watch(
    () => route.name === 'Dashboard',
    (isHome, _before, onCleanup) => {
      if (!isHome) return
      const timer = setTimeout(async () => {
        await whenIdle()
        stop()
        warming.value = route.name === 'Dashboard'
      }, PAUSE)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  return warming
}
