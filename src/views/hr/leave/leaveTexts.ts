/*
 * Puts the times and the decider of a leave application into text, to the minute and with an empty
 * text for a missing time.
 */
import type { LeaveApplication } from '@/api/hr/leave'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export const toMinute = (time?: string | null): string =>
  time ? zonedDate(time).format('YYYY-MM-DD HH:mm') : ''

export const leaveEnd = ({ endTime }: LeaveApplication): string =>
  `${translate('hr.leave.to')} ${toMinute(endTime)}`

export const leaveSpan = (leave: LeaveApplication): string =>
  `${toMinute(leave.startTime)} ${leaveEnd(leave)}`

/**
 * Falsy until there is a decision time. A decision without an approver is credited to the flow.
 */
export const deciderOf = ({ approveBy, approveByName, approveTime }: LeaveApplication) =>
  approveTime && (approveBy ? approveByName : translate('hr.leave.flow'))
