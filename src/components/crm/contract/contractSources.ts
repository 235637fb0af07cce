// The opportunity and the quotation that a contract comes from.
import { getCrmCustomer } from '@/api/crm/customer'
import { getOpportunity, listOpportunities, type OpportunityRow } from '@/api/crm/opportunity'
import { listQuotations, type QuotationRow } from '@/api/scm/quotation'
import { allPages } from '@/composables/listAnswer'
import { useUserStore } from '@/stores/user'
import { filledIn } from '@/utils/fillIn'
import type { ContractFields } from './salesContract'

/** They are optional, so the form does without what can't be read. */
const orNothing = <Answer>(request: Promise<Answer>) => request.catch(() => undefined)

/**
 * Without the permission nothing is requested at all. A failed request gives the same empty list,
 * so a caller can't tell either case from a customer without opportunities.
 */
async function opportunitiesOf(customerId: number): Promise<OpportunityRow[]> {
  if (!useUserStore().hasPerm('crm:opp:list')) return []
  return (await orNothing(allPages((page) => listOpportunities({ customerId, ...page })))) ?? []
}

/**
 * Guarded like the opportunities, but lost quotations are left out as well, so no contract can be
 * started from them.
 */
async function quotationsOf(customerId: number): Promise<QuotationRow[]> {
  if (!useUserStore().hasPerm('scm:quotation:list')) return []
  const quotations = await orNothing(allPages((page) => listQuotations({ customerId, ...page })))
  return quotations?.filter(({ status }) => status !== 'LOST') ?? []
}

export async function loadCustomerSources(customerId: number) {
  const [opportunities, quotations] = await Promise.all([
    opportunitiesOf(customerId),
    quotationsOf(customerId),
  ])
  return { opportunities, quotations }
}

/**
 * The first match in the order of the list wins when an opportunity has several agreed quotations.
 */
export const agreedQuotation = (quotations: QuotationRow[], opportunityId: number) =>
  quotations.find(
    (row) => row.opportunityId === opportunityId && ['APPROVED', 'ORDERED'].includes(row.status),
  )

/**
 * A quotation's total goes first, even when it is 0, because `??` only passes over null and
 * undefined. An opportunity's 0 becomes null through `||`, which leaves the amount open instead of
 * proposing nothing.
 */
export const soldFor = (opportunity?: OpportunityRow, quotation?: QuotationRow): number | null =>
  quotation?.totalAmount ?? (opportunity?.amount || null)

export const opportunityLabel = ({ oppNo, name }: OpportunityRow): string => `${oppNo} ${name}`

export async function prefillContract(
  customerId?: number,
  opportunityId?: number,
): Promise<Partial<ContractFields>> {
  // The customer's id is kept even when its record can't be read; only the name is then missing.
  if (!opportunityId) {
    const customer = customerId ? await orNothing(getCrmCustomer(customerId)) : undefined
    return { customerId, customerName: customer?.name }
  }
  const opportunity = await orNothing(getOpportunity(opportunityId))
  // This has to come before the quotations, which are listed by customer. An id that the caller
  // gave wins over the opportunity's.
  customerId ??= opportunity?.customerId
  const quotation = agreedQuotation(customerId ? await quotationsOf(customerId) : [], opportunityId)
  return {
    customerId,
    opportunityId,
    customerName: opportunity?.customerName,
    opportunityName: opportunity && opportunityLabel(opportunity),
    quoteNo: quotation?.quoteNo,
    ...filledIn({
      name: opportunity?.name,
      quotationId: quotation?.id,
      amount: soldFor(opportunity, quotation),
    }),
  }
}
