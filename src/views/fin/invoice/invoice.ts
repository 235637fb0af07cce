/*
 * Gathers what invoice views share: texts for output and input invoices, status and source labels,
 * and the amounts still open on an invoice or a bill. The labels held in constants are translated
 * once, when the module loads.
 */
import type { Bill } from '@/api/fin/bill'
import type { Invoice } from '@/api/fin/invoice'
import type { PartnerKind } from '@/api/scm/partner'
import { InvoiceSource, InvoiceStatus, InvoiceType, type InvoiceKind } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, toNumber } from '@/utils/number'

export const INVOICE_PERM = 'fin:invoice:edit'

/**
 * The kind is part of each translation key, so a new kind needs the full set of names under
 * fin.invoice.kinds.
 */
function describeKind(kind: InvoiceKind, partner: PartnerKind) {
  const text = (name: string) => translate(`fin.invoice.kinds.${kind}.${name}`)
  return {
    partner,
    label: text('label'),
    partnerLabel: text('partner'),
    allPartners: text('allPartners'),
    registerTitle: text('register'),
    listTitle: text('list'),
    billsTitle: text('billsTitle'),
    noBills: text('noBills'),
    selectPartnerFirst: text('selectPartnerFirst'),
    autoMatchTip: text('autoMatchTip'),
  }
}

export const INVOICE_KINDS = {
  OUTPUT: describeKind('OUTPUT', 'customer'),
  INPUT: describeKind('INPUT', 'supplier'),
}

export const INVOICE_STATUS_OPTIONS = [
  { value: InvoiceStatus.VALID, label: translate('fin.invoice.statusValid') },
  { value: InvoiceStatus.VOID, label: translate('fin.invoice.statusVoid') },
]

/** Their input tax can be deducted. */
export const CERTIFIABLE_TYPES: InvoiceType[] = [InvoiceType.SPECIAL, InvoiceType.E_SPECIAL]

/**
 * Built from the enum's values, so a new source gets an entry by itself but needs a translation.
 */
export const INVOICE_SOURCES = Object.fromEntries(
  Object.values(InvoiceSource).map((source) => [source, translate(`fin.invoice.sources.${source}`)]),
) as Record<InvoiceSource, string>

export const isValid = ({ status }: Pick<Invoice, 'status'>) => status === InvoiceStatus.VALID

export const isVoid = ({ status }: Pick<Invoice, 'status'>) => status === InvoiceStatus.VOID

/**
 * A status without an option is shown as its raw value.
 */
export const statusLabel = ({ status }: Pick<Invoice, 'status'>): string =>
  INVOICE_STATUS_OPTIONS.find(({ value }) => value === status)?.label ?? status

/**
 * Rounding removes floating point residue, so that 100 less 30.1 is exactly 69.9 and can be
 * compared.
 */
export const invoiceUnmatched = ({ amount, matchedAmount }: Pick<Invoice, 'amount' | 'matchedAmount'>) =>
  round2(toNumber(amount) - toNumber(matchedAmount))

/**
 * useInvoiceBills proposes this amount and compares typed ones with it, so both sides need the
 * same rounding.
 */
export const billUninvoiced = ({ amount, invoicedAmount }: Pick<Bill, 'amount' | 'invoicedAmount'>) =>
  round2(toNumber(amount) - toNumber(invoicedAmount))
