/*
 * Keeps the month shown in the attendance calendar and loads its days and summary together. A
 * ticking clock updates today; when the date changes, a view of the current month moves along and
 * reloads, while a month the user has paged to stays.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, onActivated, onDeactivated, ref, watch } from 'vue'
import { getSelfCalendar, getSelfSummary } from '@/api/hr/self'
import { loadAll, useLoader } from '@/composables/useLoader'
import { getTodayDate, zonedDate } from '@/utils/date'
import { periodToMonth, toPeriod } from '@/utils/fin/period'

/** The month of the attendance calendar, which moves on with today while it is the current one. */
export function useSelfMonth(isEmployee: () => boolean) {
  const today = ref(getTodayDate())
  const currentPeriod = computed(() => toPeriod(today.value))
  const period = ref(currentPeriod.value)
  const loader = useLoader(loadMonth, () => isEmployee() && period.value)

  // Setting the same date again triggers nothing, so the watcher below runs only when the day
  // changes.
  const tick = useIntervalFn(() => (today.value = getTodayDate()), 1000)
  onActivated(tick.resume)
  onDeactivated(tick.pause)
  // Compares with yesterday's month, because on the 1st currentPeriod is already the new month
  // while period still holds the old one.
  watch(today, (_, yesterday) => period.value === toPeriod(yesterday) && showCurrent())

  function shift(months: number) {
    // Goes through a real date, since plain arithmetic would turn 202601 less one into 202600.
    period.value = toPeriod(zonedDate(periodToMonth(period.value)).add(months, 'month'))
  }

  function showCurrent() {
    period.value = currentPeriod.value
    // Within a month the period stays the same number when the day changes, so the reload has to
    // be asked for.
    return loader.reload()
  }

  return { today, currentPeriod, period, loader, shift, showCurrent }
}

async function loadMonth(period: number) {
  const [days, summary] = await loadAll([getSelfCalendar(period), getSelfSummary(period)])
  return { days, summary }
}
