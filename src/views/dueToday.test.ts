/*
 * Holds the date rules of many modules against one clock, stopped shortly before or after
 * midnight. The judges reduce each rule to a function from a date to whether it is late, so that
 * one test can run them all; where a rule also looks at a status, the judge supplies one in which
 * a date can be missed. A second test does the same for a day on which something begins.
 */
import { expect, test, vi } from 'vitest'
import { overdueDays } from '@/components/fin/bills/billRegister'
import { CapaStatus, EquipmentStatus, OpportunityStage } from '@/enums'
import { isFutureDay, isPastDay } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { getExpiryTag } from '@/utils/wms/helpers'
import { isPastExpected } from '@/views/crm/opportunity/opportunity'
import { dueHint } from '@/views/fin/note/note'
import { maintenanceDueTag } from '@/views/mes/equipment/dueTag'
import { isOverdue } from '@/views/qms/capa/capaRules'
import { calcOverdueDays } from '@/views/scm/backorder/backorders'
import { isExpired } from '@/views/scm/contract/contract'
import { isQuotationExpired } from '@/views/scm/quotation/quotation'
import { promotionState } from '@/views/scm/promotion/promotionTexts'
import { hasEnded } from '@/views/scm/rebate/rebate'

/** Whatever tells people that a day has been missed. */
const judges: Record<string, (date: string) => boolean> = {
  'a price, an inquiry': isPastDay,
  'a bill': (dueDate) => overdueDays({ status: 'UNSETTLED', dueDate }) > 0,
  'a note': (dueDate) =>
    dueHint({ status: 'HELD', dueDate })!.text === translate('fin.note.overdueDays', { n: 1 }),
  'an opportunity': (expectedDate) => isPastExpected({ stage: OpportunityStage.INITIAL, expectedDate }),
  'a delivery': (deliveryDate) => calcOverdueDays({ deliveryDate }) > 0,
  'a quotation': (validTo) => isQuotationExpired({ status: 'APPROVED', validTo }),
  'a contract': (endDate) => isExpired({ status: 'ACTIVE', endDate }),
  'a rebate': (endDate) => hasEnded({ endDate } as Parameters<typeof hasEnded>[0]),
  'a corrective action': (dueDate) => isOverdue({ status: CapaStatus.OPEN, dueDate }),
  // Only a red tag means late; when there is no tag, the comparison with undefined gives false.
  maintenance: (nextMaintainDate) =>
    maintenanceDueTag({ status: EquipmentStatus.RUNNING, nextMaintainDate })?.color === 'red',
  'a batch': (expiryDate) => getExpiryTag(expiryDate)?.color === 'red',
}

// With the clock on 10 May, the 11th and the 10th must not be late and the 9th must be. The late
// date has to be exactly yesterday, because the judge of a note looks for the text of one day
// overdue.
test.each(Object.entries(judges))('%s that is due today is not late before midnight', (_, isLate) => {
  // 23:30 in the company's zone.
  vi.useFakeTimers({ now: Date.parse('2026-05-10T15:30:00Z') })
  // Some servers send a day with its first moment.
  for (const time of ['', ' 00:00:00'])
    expect(['2026-05-11', '2026-05-10', '2026-05-09'].map((day) => isLate(day + time))).toEqual([
      false,
      false,
      true,
    ])
  // Gives back the real clock, so that what runs next does not see the stopped one.
  vi.useRealTimers()
})

// At this moment it is 00:30 on 10 May in the company's zone but still 9 May in UTC. A rule that
// took the day from UTC would say that the promotion has not started.
test('what begins today has begun, also when its day comes with a time', () => {
  vi.useFakeTimers({ now: Date.parse('2026-05-09T16:30:00Z') })
  // The end date is weeks away, so the begin date alone decides the state.
  const state = (beginDate: string) =>
    promotionState({ status: 1, beginDate, endDate: '2026-05-31' } as Parameters<typeof promotionState>[0])
      .text
  expect(isFutureDay('2026-05-10 00:00:00')).toBe(false)
  expect(state('2026-05-10 00:00:00')).toBe(translate('scm.promotion.stActive'))
  expect(state('2026-05-11')).toBe(translate('scm.promotion.stNotStarted'))
  vi.useRealTimers()
})
