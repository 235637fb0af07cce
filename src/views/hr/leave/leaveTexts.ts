import type { LeaveApplication } from '@/api/hr/leave'
import { zonedDate } from '@/utils/date'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'

export const toMinute = (time?: string | null): string =>
  time ? zonedDate(time).format('YYYY-MM-DD HH:mm') : ''

export const leaveEnd = ({ endTime }: LeaveApplication): string =>
  `${translate('hr.leave.to')} ${toMinute(endTime)}`

export const leaveSpan = (leave: LeaveApplication): string =>
  `${toMinute(leave.startTime)} ${leaveEnd(leave)}`

export function decisionText({
  approveBy,
  approveByName,
  approveTime,
  approveComment,
}: LeaveApplication): string {
  if (!approveTime) return ''
  const decider = approveBy ? approveByName : translate('hr.leave.flow')
  return joinWords(decider, toMinute(approveTime), approveComment)
}
