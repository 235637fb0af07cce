import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'
import { zonedDate } from '@/utils/date'

const today = () => zonedDate().format('YYYY-MM-DD')

/** A screen stays on for weeks, so what is overdue must move on at midnight. */
export function useToday() {
  const date = ref(today())
  useIntervalFn(() => (date.value = today()), 1000)
  return { isPast: (day: string | null | undefined) => Boolean(day && day < date.value) }
}
