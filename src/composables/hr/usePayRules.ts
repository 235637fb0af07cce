import { computed } from 'vue'
import { useBizRules } from '@/composables/useBizRules'

const DEFAULTS = {
  'hr.monthPayDays': '21.75',
  'hr.sickDeductRate': '40',
  'hr.latePenalty': '50',
  'hr.taxThreshold': '5000',
  'hr.socialPersonal': '10.5',
  'hr.socialCompany': '26',
  'hr.overtimeWorkdayRate': '1.5',
  'hr.overtimeRestDayRate': '2',
  'hr.overtimeHolidayRate': '3',
}

/** By what pay is calculated now, for the texts that name it: `$t('hr.payroll.taxTip', payRules)`. */
export function usePayRules() {
  const { rules } = useBizRules(DEFAULTS)
  return computed(() =>
    Object.fromEntries(Object.entries(rules).map(([key, value]) => [key.replace(/^\w+\./, ''), value])),
  )
}
