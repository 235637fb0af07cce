/*
 * Holds the fixed lists behind the sales pages and tells how far off or how long past a due time
 * is. Due times are read and compared through `zonedDate`, so the browser's own zone doesn't
 * matter. The remaining and overdue texts both reduce their time to whole minutes, which
 * `spanText` words.
 */
import { OpportunityStage } from '@/enums'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'

type Time = string | null | undefined

/** In the order in which a sale moves through them. */
export const OPEN_OPPORTUNITY_STAGES: readonly OpportunityStage[] = [
  OpportunityStage.INITIAL,
  OpportunityStage.NEEDS,
  OpportunityStage.PROPOSAL,
  OpportunityStage.NEGOTIATION,
]

/** In percent. */
export const STAGE_PROBABILITY: Record<OpportunityStage, number> = {
  INITIAL: 10,
  NEEDS: 30,
  PROPOSAL: 50,
  NEGOTIATION: 80,
  WON: 100,
  LOST: 0,
}

/**
 * The labels are translated once, when the module loads, so a later change of language doesn't
 * reach them.
 */
export const FOLLOWUP_TARGET_TYPES = [
  { value: 'CUSTOMER', label: translate('crm.common.target.customer'), color: 'blue' },
  { value: 'LEAD', label: translate('crm.common.target.lead'), color: 'orange' },
  { value: 'OPPORTUNITY', label: translate('crm.common.target.opportunity'), color: 'purple' },
]

/** Of one installment of a sales contract. */
export const COLLECTION_STATUS = {
  RECEIVED: { label: translate('crm.common.collect.received'), color: 'green' },
  PARTIAL: { label: translate('crm.common.collect.partial'), color: 'blue' },
  OVERDUE: { label: translate('crm.common.collect.overdue'), color: 'red' },
  PENDING: { label: translate('crm.common.collect.pending'), color: 'default' },
}

/**
 * An unknown type is shown under its raw value instead of breaking the list.
 */
export const followupTargetType = (value: string) =>
  FOLLOWUP_TARGET_TYPES.find((type) => type.value === value) ?? { value, label: value, color: 'default' }

export const nowDateTime = (): string => zonedDate().format('YYYY-MM-DD HH:mm:ss')

/**
 * The check for a time is needed because `zonedDate(undefined)` means now. A time equal to now
 * isn't overdue.
 */
export const isOverdue = (time: Time): boolean => Boolean(time) && zonedDate(time).isBefore(zonedDate())

/** Null without a due time, and once it has passed. */
export function remainingText(due: Time): string | null {
  // The -1 stands for a missing due time and leads to null like a past one.
  const minutes = due ? zonedDate(due).diff(zonedDate(), 'minute') : -1
  return minutes < 0 ? null : spanText(minutes, 'crm.common.remainDH', 'crm.common.remainHM')
}

/** A clock that is behind the server's shows no time at all rather than a negative one. */
export function overdueText(due: Time): string {
  // A due time still ahead gives a negative difference, which is raised to 0.
  const minutes = due ? zonedDate().diff(zonedDate(due), 'minute') : 0
  return spanText(Math.max(minutes, 0), 'crm.common.overdueDH', 'crm.common.overdueHM')
}

/**
 * From a full day on, the key for days is chosen: 1501 minutes split into 1 day, 1 hour and 1
 * minute. 90 minutes split into 0, 1 and 30 and take the key for hours. `minutes` must not be
 * negative.
 */
function spanText(minutes: number, dayKey: string, hourKey: string): string {
  const span = { d: Math.floor(minutes / 1440), h: Math.floor((minutes % 1440) / 60), m: minutes % 60 }
  return translate(span.d ? dayKey : hourKey, span)
}

/** Not rounded. */
export const sumField = <Row>(rows: readonly Row[], field: keyof Row): number =>
  rows.reduce((sum, row) => sum + toNumber(row[field]), 0)
