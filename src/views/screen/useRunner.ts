import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowReactive, watch } from 'vue'
import type { ScreenData } from '@/api/bi/screen'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { DEFAULT_INTERVAL, MIN_INTERVAL } from '@/utils/screen/screens'

/** How often the screen on show is read again, and how long an answer serves the rotation. */
export const SCREEN_REFRESH_MS = 30_000

/** Timers take 32 bits; beyond that they fire at once. */
const LONGEST_TIMER = 2 ** 31 - 1

export interface RunnerSettings {
  screens: { key: string; label?: string }[]
  /** Seconds. */
  interval?: number
  fetcher: (key: string) => Promise<ScreenData | null>
}

/** Rotates and refreshes. A failure keeps the last data and stops nothing, so a screen recovers by itself. */
export function useRunner(settings: RunnerSettings) {
  const current = ref(0)
  const playing = ref(true)
  const failures = shallowReactive(new Map<string, string>())
  const answers = shallowReactive(
    new Map<string, { data: ScreenData | null; time: number; loadedAt: number }>(),
  )
  const key = computed(() => settings.screens[current.value]?.key ?? '')
  const answer = computed(() => answers.get(key.value))
  const error = computed(() => failures.get(key.value) ?? '')

  async function load(force: boolean) {
    const wanted = key.value
    const isFresh = answer.value && performance.now() - answer.value.loadedAt < SCREEN_REFRESH_MS
    if (!wanted || (isFresh && !force)) return
    try {
      const data = await settings.fetcher(wanted)
      answers.set(wanted, { data, time: Date.now(), loadedAt: performance.now() })
      failures.delete(wanted)
    } catch (failure) {
      const [msg, last] = [(failure as Error).message, answers.get(wanted)]
      const time = last && zonedDate(last.time).format('HH:mm')
      failures.set(wanted, time ? translate('screen.runner.offline', { msg, time }) : msg)
    }
  }

  function show(index: number) {
    if (index === current.value) return
    current.value = index
    void load(false)
  }

  const rotation = useIntervalFn(
    () => playing.value && show((current.value + 1) % settings.screens.length),
    () => Math.min(LONGEST_TIMER, Math.max(MIN_INTERVAL, settings.interval ?? DEFAULT_INTERVAL) * 1000),
    { immediate: false },
  )
  const startRotation = () => (settings.screens.length > 1 ? rotation.resume() : rotation.pause())

  /** The chosen screen gets a whole interval. */
  function choose(index: number) {
    show(index)
    startRotation()
  }

  useIntervalFn(() => load(true), SCREEN_REFRESH_MS)
  watch(
    () => settings.screens,
    () => {
      current.value = 0
      void load(true)
      startRotation()
    },
    { immediate: true },
  )

  return { current, key, answer, playing, error, choose }
}
