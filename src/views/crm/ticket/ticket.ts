/*
 * Turns the times of a service ticket into display text. dueState first asks isOpenTicket: an open
 * ticket is judged by the overdue flag, a finished one by comparing its resolution time with its
 * due time.
 */
import type { ServiceTicket } from '@/api/crm/ticket'
import { overdueText, remainingText } from '@/utils/crm/crm'
import { translate } from '@/utils/i18n'

type Timing = Pick<ServiceTicket, 'status' | 'overdue' | 'dueTime' | 'resolvedTime'>

export const isOpenTicket = ({ status }: Pick<ServiceTicket, 'status'>): boolean =>
  status === 'OPEN' || status === 'PROCESSING'

/** Only the server says that a ticket is overdue; until it does, no time is left. */
export const timeLeft = ({ dueTime }: Timing): string =>
  dueTime ? (remainingText(dueTime) ?? translate('crm.common.remainHM', { h: 0, m: 0 })) : '-'

export function dueState(ticket: Timing): {
  text: string
  tone?: 'danger' | 'success' | 'secondary'
  time?: string | null
} {
  const { overdue, dueTime, resolvedTime } = ticket
  if (isOpenTicket(ticket)) {
    if (overdue) return { text: overdueText(dueTime), tone: 'danger', time: dueTime }
    return { text: translate('crm.ticket.remain', { time: timeLeft(ticket) }), time: dueTime }
  }
  // Without a resolution time a finished ticket can be called neither late nor on time.
  if (!resolvedTime) return { text: '-', tone: 'secondary' }
  // The times are compared as text, which works because both have a fixed width with the largest
  // unit first. A ticket without a due time counts as on time.
  if (dueTime && resolvedTime > dueTime)
    return { text: translate('crm.ticket.late'), tone: 'secondary', time: resolvedTime }
  return { text: translate('crm.ticket.onTime'), tone: 'success', time: resolvedTime }
}

/**
 * A phone number without a name is not shown; trim removes the space left by a missing phone
 * number.
 */
export const contactText = ({ contactName, contactPhone }: Partial<ServiceTicket>): string =>
  contactName ? `${contactName} ${contactPhone ?? ''}`.trim() : ''
