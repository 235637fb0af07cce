/*
 * Holds the rules for notes: the statuses of each kind, the actions a status permits, interest and
 * due hints, and when a note may be undone or deleted. The table of actions also decides which
 * notes get a due hint.
 */
import type { Note, NoteActionKey, NoteDetail } from '@/api/fin/note'
import type { NoteAction, NoteStatus } from '@/enums'
import { getTodayDate, zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { round2 } from '@/utils/number'

export const NOTE_PERM = 'fin:note:edit'

export const NOTE_KINDS = {
  RECEIVABLE: {
    partner: 'customer',
    bills: 'ar',
    statuses: ['HELD', 'ENDORSING', 'ENDORSED', 'DISCOUNTED', 'COLLECTED', 'DISHONORED'],
  },
  PAYABLE: { partner: 'supplier', bills: 'ap', statuses: ['ISSUING', 'ISSUED', 'PAID', 'CANCELLED'] },
} as const

export const NOTE_ACTIONS: Partial<Record<NoteStatus, NoteActionKey[]>> = {
  HELD: ['endorse', 'discount', 'collect', 'dishonor'],
  ISSUED: ['pay'],
}

const daysBetween = (from: string, to: string) => zonedDate(to).diff(zonedDate(from), 'day')

/**
 * Never negative, so a note past its due date bears no interest; without a date it is 0.
 */
export const daysToMaturity = ({ dueDate }: Pick<Note, 'dueDate'>, date?: string) =>
  date ? Math.max(0, daysBetween(date, dueDate)) : 0

/** The rate is in percent for a year of 360 days. */
export const discountInterest = (amount: number, rate: number | null | undefined, days: number) =>
  round2(((amount * (rate ?? 0)) / 100) * (days / 360))

/** Only for a note that still awaits its money. */
export function dueHint({ status, dueDate }: Pick<Note, 'status' | 'dueDate'>, today = getTodayDate()) {
  // A status without actions, such as DISCOUNTED, has nothing left to wait for.
  if (!NOTE_ACTIONS[status]) return undefined
  const days = daysBetween(today, dueDate)
  if (days === 0) return { text: translate('fin.note.dueToday'), tone: 'danger' }
  if (days < 0) return { text: translate('fin.note.overdueDays', { n: -days }), tone: 'danger' }
  // Seven days ahead still warns, eight is plain.
  return { text: translate('fin.note.dueInDays', { n: days }), tone: days <= 7 ? 'warning' : 'plain' }
}

const WITHOUT_VOUCHER: NoteAction[] = ['RECEIVE', 'ISSUE', 'ENDORSE']
const DELETABLE: NoteStatus[] = ['HELD', 'ISSUED', 'CANCELLED']

/** What came after the note was received, issued or endorsed can be undone, the newest first. */
export const canUndo = (newest: NoteDetail['logs'][number]) => !WITHOUT_VOUCHER.includes(newest.action)

/**
 * Both must hold: a HELD note with only a RECEIVE entry can go, but any logged action outside that
 * list blocks it.
 */
export const canDelete = ({ status, logs }: NoteDetail) =>
  DELETABLE.includes(status) && logs.every(({ action }) => WITHOUT_VOUCHER.includes(action))
