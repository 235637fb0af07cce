import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'
import { getTodayDate } from '@/utils/date'

/** A screen stays on for weeks, so what is overdue must move on at midnight. */
export function useToday() {
  const date = ref(getTodayDate())
  useIntervalFn(() => (date.value = getTodayDate()), 1000)
  return { isPast: (day: string | null | undefined) => Boolean(day && day < date.value) }
}
