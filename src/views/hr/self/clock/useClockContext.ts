import { useCurrentElement, useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import {
  computed,
  onActivated,
  onBeforeUnmount,
  onDeactivated,
  onMounted,
  ref,
  shallowRef,
  watch,
  type Ref,
} from 'vue'
import { getClockContext, type ClockContext } from '@/api/hr/clock'
import { zonedDate, type ZonedDate } from '@/utils/date'
import { newest } from '@/utils/newest'
import { nextActionOf, type NextAction } from './clockDay'

export interface Clock {
  context: Readonly<Ref<ClockContext | undefined>>
  /** The server's time, whatever the device's clock says. */
  now: Readonly<Ref<ZonedDate>>
  nextAction: Readonly<Ref<NextAction>>
  loading: Readonly<Ref<boolean>>
  failed: Readonly<Ref<boolean>>
  /** The card's page is the open one. */
  isActive: Readonly<Ref<boolean>>
  /** It is active, and the browser shows it. */
  isSeen: Readonly<Ref<boolean>>
  adopt: (context: ClockContext | null | undefined) => void
  /** Answers whether the load has counted, be it a success or a failure. */
  load: () => Promise<boolean>
  /** Voids the load under way. */
  dropLoad: () => void
}

/** The employee's day as the server last told it, and the server's clock. */
export function useClockContext(): Clock {
  const isActive = useIsActive()
  const visibility = useDocumentVisibility()
  const isSeen = computed(() => isActive.value && visibility.value !== 'hidden')
  const known = shallowRef<{ context?: ClockContext; offset: number }>({ offset: 0 })
  const deviceTime = ref(Date.now())
  const loading = ref(false)
  const failed = ref(false)
  const begin = newest()

  const context = computed(() => known.value.context)
  const now = computed(() => zonedDate(deviceTime.value + known.value.offset))
  const nextAction = computed(() => (context.value ? nextActionOf(context.value, now.value) : 'DONE'))

  const ticker = useIntervalFn(() => (deviceTime.value = Date.now()), 1000, {
    immediate: false,
    immediateCallback: true,
  })

  function adopt(next: ClockContext | null | undefined): void {
    if (!next) return
    deviceTime.value = Date.now()
    const offset = zonedDate(next.serverTime || null).valueOf() - deviceTime.value
    known.value = { context: next, offset: Number.isNaN(offset) ? known.value.offset : offset }
  }

  async function load(): Promise<boolean> {
    if (loading.value || !isSeen.value) return false
    const isCurrent = begin()
    loading.value = true
    const answer = await getClockContext().catch(() => null)
    if (!isCurrent()) return false
    adopt(answer)
    failed.value = !answer
    loading.value = false
    return true
  }

  function dropLoad(): void {
    begin()
    loading.value = false
  }

  watch(
    isSeen,
    (seen) => {
      if (seen) return ticker.resume()
      ticker.pause()
      dropLoad()
    },
    { flush: 'sync' },
  )

  return { context, now, nextAction, loading, failed, isActive, isSeen, adopt, load, dropLoad }
}

function useIsActive(): Ref<boolean> {
  const element = useCurrentElement<HTMLElement>()
  const isActive = ref(false)
  // The card comes with the profile, and by then its kept page may have been left.
  onMounted(() => (isActive.value = Boolean(element.value?.isConnected)))
  onActivated(() => (isActive.value = true))
  onDeactivated(() => (isActive.value = false))
  onBeforeUnmount(() => (isActive.value = false))
  return isActive
}
