/*
 * Carries an opportunity from the server's shape into an editable form and back into a payload,
 * with the stage and amount rules that go with it. opportunityFields or emptyOpportunity starts
 * the form, expectedAmount decides its total, and opportunityPayload strips what is there for
 * display. The form and the payload share expectedAmount, so what is seen is what is sent.
 */
import type { Opportunity, OpportunityPayload, OpportunityRow } from '@/api/crm/opportunity'
import { generateRowKey } from '@/composables/useLineItems'
import { OpportunityStage } from '@/enums'
import { OPEN_OPPORTUNITY_STAGES, STAGE_PROBABILITY } from '@/utils/crm/crm'
import { getTodayDate } from '@/utils/date'
import { payloadOf } from '@/utils/formValues'
import { numberOrNull, sumBy, toNumber } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'
import { materialText } from '@/utils/wms/helpers'

/**
 * Only materialId, qty, price and taxRate are sent; the rest serves the form. All are optional
 * because a new line starts out empty.
 */
export interface LineFields {
  key?: string
  materialId?: number | null
  materialLabel?: string
  unit?: string | null
  serialEnabled?: number
  qty?: number | null
  price?: number | null
  taxRate?: number | null
}

/**
 * The customer may be null while the form is being filled in, unlike in the payload.
 */
type Head = Omit<OpportunityPayload, 'items' | 'customerId'> & { customerId: number | null }
type Names = Partial<Pick<Opportunity, 'customerName' | 'contactName' | 'ownerName' | 'campaignName'>>

export type OpportunityFields = Head & Names & { items: LineFields[] }

export const isOpen = ({ stage }: Pick<OpportunityRow, 'stage'>): boolean =>
  stage !== OpportunityStage.WON && stage !== OpportunityStage.LOST

export function isPastExpected(
  opportunity: Pick<OpportunityRow, 'stage' | 'expectedDate'>,
  today = getTodayDate(),
): boolean {
  // A missing date is replaced by today, which is never before itself. The slice cuts off a time
  // part, and dates written year first compare correctly as text.
  return isOpen(opportunity) && (opportunity.expectedDate || today).slice(0, 10) < today
}

export function suggestedStage(current: OpportunityStage): OpportunityStage {
  const index = OPEN_OPPORTUNITY_STAGES.indexOf(current)
  // The last open stage has no successor, and a closed one has index -1; both lead to WON. Without
  // the check, -1 + 1 would suggest the first stage.
  return (index >= 0 && OPEN_OPPORTUNITY_STAGES[index + 1]) || OpportunityStage.WON
}

export const weightedAmount = (rows: readonly Pick<OpportunityRow, 'amount' | 'probability'>[]): number =>
  sumBy(rows, ({ amount, probability }) => (toNumber(amount) * toNumber(probability)) / 100)

export const lineAmount = ({ qty, price }: LineFields): number => calcLineAmount(qty, price)

/** What the amount field shows, and so what is saved. */
export const expectedAmount = ({ items, amount }: OpportunityFields): number | null =>
  items.length ? sumBy(items, lineAmount) : amount

/**
 * Gives a fresh object each time, so forms never share state. opportunityPayload passes it to
 * payloadOf too, so a change here affects saving as well as new forms.
 */
const blankHead = (): Head => ({
  name: '',
  customerId: null,
  contactId: null,
  amount: null,
  stage: OpportunityStage.INITIAL,
  probability: STAGE_PROBABILITY.INITIAL,
  expectedDate: null,
  source: null,
  campaignId: null,
  ownerId: null,
  remark: '',
})

export const emptyOpportunity = (): OpportunityFields => ({ ...blankHead(), items: [] })

/**
 * Each line gets a generated key of its own. Missing items become an empty array, since
 * expectedAmount reads its length.
 */
export const opportunityFields = (opportunity: Opportunity): OpportunityFields => ({
  ...opportunity,
  items: (opportunity.items ?? []).map((item) => ({
    key: generateRowKey(),
    materialId: item.materialId,
    materialLabel: materialText(item),
    unit: item.unit,
    serialEnabled: item.serialEnabled,
    qty: numberOrNull(item.qty),
    price: numberOrNull(item.price),
    taxRate: numberOrNull(item.taxRate),
  })),
})

/** For a form that has passed its rules. */
export const opportunityPayload = (form: OpportunityFields) =>
  ({
    ...payloadOf({ ...form, amount: expectedAmount(form) }, blankHead()),
    items: form.items.map(({ materialId, qty, price, taxRate }) => ({ materialId, qty, price, taxRate })),
  }) as OpportunityPayload
