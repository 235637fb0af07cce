/*
 * Holds the form for a leave or overtime application and works out its hours. The range leads to
 * the dates, the dates to the working days from the server, and these with the rules to an
 * estimate, which a typed value overrides. Changing the range discards the typed value, so the
 * payload takes its hours from the computed value and not from the form field.
 */
import { computed, shallowRef, watch } from 'vue'
import { createSelfLeave, getSelfLeaveRules, listSelfWorkdays, type LeavePayload } from '@/api/hr/leave'
import { fillsWhile } from '@/composables/inputScope'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { LeaveKind, OvertimeComp } from '@/enums'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { DEFAULT_LEAVE_RULES, isOrdered, leaveHoursEstimate, type TimeRange } from './leaveHours'

interface LeaveForm {
  kind: LeaveKind
  type: string
  range?: TimeRange
  /** What the user has typed for this range; without it the estimate counts. */
  hours?: number | null
  reason: string
}

/** An application for leave or overtime, whose hours always belong to the range on screen. */
export function useLeaveForm(onSuccess: () => void) {
  const drawer = useFormDrawer<LeaveForm, object, LeavePayload>({
    about: null,
    emptyForm: () => ({ kind: LeaveKind.LEAVE, type: 'PERSONAL', reason: '' }),
    toPayload: ({ kind, type, range, reason }): LeavePayload => ({
      kind,
      type: type || null,
      startTime: range![0],
      endTime: range![1],
      hours: hours.value!,
      reason: reason || null,
    }),
    create: createSelfLeave,
    successMessage: translate('hr.self.submitted'),
    onSuccess,
  })
  const { form } = drawer
  const when = () => drawer.open.value

  // The defaults serve until the server's rules arrive, so an estimate can be shown at once.
  const leaveRules = shallowRef(DEFAULT_LEAVE_RULES)
  const rules = useLoader(getSelfLeaveRules, undefined, {
    when,
    onLoaded({ dayHours, lunchThreshold, lunchBreak }) {
      leaveRules.value = {
        dayHours: toNumber(dayHours),
        lunchThreshold: toNumber(lunchThreshold),
        lunchBreak: toNumber(lunchBreak),
      }
    },
  })
  const workdays = useLoader(listSelfWorkdays, leaveDates, { when, ifNull: 0 })
  // Both loads can still change the hours. While one is running it counts as input being filled
  // in, so a submit pressed right after a new range waits for the answer.
  fillsWhile(rules.loading, drawer.inputs)
  fillsWhile(workdays.loading, drawer.inputs)

  const hours = computed(() => {
    const { kind, range, hours: typed } = form.value
    // Only undefined means untouched. A field the user has emptied holds null and stays empty
    // instead of springing back to the estimate.
    return typed === undefined
      ? leaveHoursEstimate(kind, range, workdays.data.value, leaveRules.value)
      : typed
  })

  // Joined to text, a new array with the same two ends does not count as a change. The sync flush
  // drops the typed hours before anything can read them together with the new range.
  watch(
    () => form.value.range?.join(),
    () => (form.value.hours = undefined),
    { flush: 'sync' },
  )

  // Null stands for nothing to count. For overtime or a range out of order, leaveHoursEstimate
  // returns before it looks at the working days.
  function leaveDates() {
    const { kind, range } = form.value
    if (kind !== LeaveKind.LEAVE || !isOrdered(range)) return null
    // Only the days matter, so moving the start from 09:00 to 10:00 asks for the same dates.
    return { beginDate: range[0].slice(0, 10), endDate: range[1].slice(0, 10) }
  }

  function open(kind: LeaveKind) {
    // Proposes tomorrow: for a leave 09:00 to 18:00, which is 8 hours on a working day by the
    // default rules, and for overtime the two hours from 18:30.
    const date = zonedDate().add(1, 'day').format('YYYY-MM-DD')
    return drawer.openCreate(
      kind === LeaveKind.LEAVE
        ? { range: [`${date} 09:00:00`, `${date} 18:00:00`] }
        : { kind, type: OvertimeComp.PAY, range: [`${date} 18:30:00`, `${date} 20:30:00`] },
    )
  }

  return { drawer, hours, leaveRules, estimateFailed: workdays.failed, open }
}
