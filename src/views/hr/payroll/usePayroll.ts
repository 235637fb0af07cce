import { computed, ref } from 'vue'
import { getPayroll, listPayrolls } from '@/api/hr/payroll'
import { useLoader } from '@/composables/useLoader'
import { zonedDate } from '@/utils/date'
import { toPeriod } from '@/utils/fin/period'
import { searchWord } from '@/utils/halfWidth'

/** A year's runs, and the selected one with the items that its keyword finds. */
export function usePayroll() {
  const thisYear = zonedDate().year()
  const year = ref(thisYear)
  const selectedId = ref<number>()
  const keyword = ref('')
  /** December's wages are paid in January, so a year without a run opens at the one before, if that has any. */
  let isOpening = true

  const runs = useLoader(
    async (of: number) => (await listPayrolls({ year: of, current: 1, size: 12 })).records,
    year,
    {
      shared: true,
      onLoaded(records) {
        if (isOpening) {
          isOpening = year.value === thisYear && !records.length
          if (!records.length) year.value = isOpening ? thisYear - 1 : thisYear
        }
        if (!records.some(({ id }) => id === selectedId.value)) selectedId.value = records[0]?.id
      },
    },
  )
  const run = useLoader((id: number) => getPayroll(id), selectedId, { detail: true })
  const items = computed(() => {
    const wanted = searchWord(keyword.value)
    return (run.data.value?.items ?? []).filter(({ empNo, employeeName }) =>
      searchWord(`${empNo} ${employeeName}`).includes(wanted),
    )
  })

  /** The list first, since the run may be gone. */
  async function reload() {
    await runs.reload()
    await run.reload()
  }

  function showRun(id: number, period: number) {
    year.value = Math.floor(period / 100)
    selectedId.value = id
    return reload()
  }

  return { year, selectedId, keyword, runs, run, items, reload, showRun }
}

/** Until the middle of a month, last month's wages are what is due. */
export function defaultPayrollPeriod(): number {
  const today = zonedDate()
  return toPeriod(today.date() < 15 ? today.subtract(1, 'month') : today)
}
