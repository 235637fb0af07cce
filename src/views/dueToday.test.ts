import { expect, test, vi } from 'vitest'
import { overdueDays } from '@/components/fin/bills/billRegister'
import { CapaStatus, EquipmentStatus, OpportunityStage } from '@/enums'
import { isPastDay } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { getExpiryTag } from '@/utils/wms/helpers'
import { isPastExpected } from '@/views/crm/opportunity/opportunity'
import { dueHint } from '@/views/fin/note/note'
import { maintenanceDueTag } from '@/views/mes/equipment/dueTag'
import { isOverdue } from '@/views/qms/capa/capaRules'
import { calcOverdueDays } from '@/views/scm/backorder/backorders'
import { isExpired } from '@/views/scm/contract/contract'
import { isQuotationExpired } from '@/views/scm/quotation/quotation'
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
  maintenance: (nextMaintainDate) =>
    maintenanceDueTag({ status: EquipmentStatus.RUNNING, nextMaintainDate })?.color === 'red',
  'a batch': (expiryDate) => getExpiryTag(expiryDate)?.color === 'red',
}

test.each(Object.entries(judges))('%s that is due today is not late before midnight', (_, isLate) => {
  // 23:30 in the company's zone.
  vi.useFakeTimers({ now: Date.parse('2026-05-10T15:30:00Z') })
  expect([isLate('2026-05-11'), isLate('2026-05-10'), isLate('2026-05-09')]).toEqual([false, false, true])
  vi.useRealTimers()
})
