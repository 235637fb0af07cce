// The invoices and what they cover of the bills.
import type { BillAllocation } from '../../../src/api/fin/bill.ts'
import type { Invoice, InvoiceLine } from '../../../src/api/fin/invoice.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills, partnerOf, type StoredBill } from '../../books/bills.ts'
import { isDate } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'

/**
 * matchedAmount is the sum of items, and each item is also counted in its bill's invoicedAmount,
 * so the three must change together.
 */
export interface StoredInvoice extends Invoice {
  matchedAmount: number
  lines: InvoiceLine[]
  items: BillAllocation[]
}

export type InvoiceInput = Omit<Invoice, 'id' | 'partnerName' | 'status'> & { lines?: InvoiceLine[] }

export const invoices = defineTable<StoredInvoice>()

export const BILL_KINDS = { OUTPUT: 'AR', INPUT: 'AP' } as const

/**
 * Callers use this as a yes or no as well: 0 means fully invoiced, so it has to be rounded.
 */
export const uninvoiced = (bill: StoredBill) => round2(bill.amount - bill.invoicedAmount)

export const openForInvoicing = (db: Database, { kind, partnerId }: Pick<Invoice, 'kind' | 'partnerId'>) =>
  db(bills).rows.filter(
    (bill) => bill.kind === BILL_KINDS[kind] && bill.partnerId === partnerId && uninvoiced(bill),
  )

/**
 * A void invoice doesn't block its number, and the same number may exist once as output and once
 * as input.
 */
export const isRegistered = (db: Database, { kind, invoiceNo }: Pick<Invoice, 'kind' | 'invoiceNo'>) =>
  db(invoices).rows.some((row) => row.invoiceNo === invoiceNo && row.kind === kind && row.status === 'VALID')

export function registerInvoice(by: Actor, input: InvoiceInput): StoredInvoice {
  const { kind, partnerId, invoiceNo, invoiceDate, amount, taxAmount } = input
  // A total of 0 is refused but a negative one passes. A missing tax amount turns the sum into NaN
  // and is refused, while a tax of 0 is fine.
  if (!invoiceNo || !isDate(invoiceDate) || !amount || !Number.isFinite(amount + taxAmount)) {
    throw new Refusal('请填写发票号码、开票日期、价税合计和税额', 'Enter the number, date, total and tax')
  }
  if (isRegistered(by.db, input))
    throw new Refusal(`发票 ${invoiceNo} 已登记`, `Invoice ${invoiceNo} is registered already`)
  const partnerName = partnerOf(by.db, { kind: BILL_KINDS[kind], partnerId }).name
  // Values before the spread are defaults that the input may replace; those after it hold whatever
  // the input says.
  return by.db(invoices).insert({
    source: 'MANUAL',
    lines: [],
    ...input,
    partnerName,
    status: 'VALID',
    matchedAmount: 0,
    items: [],
    ...madeBy(by),
  })
}

export function matchBills({ db }: Actor, invoice: StoredInvoice, items: BillAllocation[]): void {
  checkValid(invoice)
  for (const { billId, amount } of items) {
    const bill = db(bills).get(billId)
    // A ratio works for both signs: -200 on a bill with -500 left is 0.4 and valid, +200 is -0.4
    // and refused. A bill with nothing left gives Infinity or NaN, refused as well.
    const share = amount / uninvoiced(bill)
    if (
      bill.kind !== BILL_KINDS[invoice.kind] ||
      bill.partnerId !== invoice.partnerId ||
      !(share > 0 && share <= 1)
    ) {
      throw new Refusal(
        `单据 ${bill.billNo} 的勾稽金额无效`,
        `The amount for bill ${bill.billNo} is not valid`,
      )
    }
    // Raised inside the loop, so a bill listed twice is measured against what is left: on a bill
    // of 100, a second 60 is 60 / 40 and fails.
    bill.invoicedAmount = round2(bill.invoicedAmount + amount)
  }
  invoice.items = [...invoice.items, ...items]
  invoice.matchedAmount = sumOf(invoice.items, ({ amount }) => amount)
  // The same ratio for the invoice total, so a negative invoice can be covered by negative
  // amounts.
  const covered = invoice.matchedAmount / invoice.amount
  if (covered < 0 || covered > 1)
    throw new Refusal('勾稽合计超过发票金额', 'The matches exceed the invoice total')
}

/**
 * Gives the bills back what the invoice covered. It refuses a void invoice, so it has to run
 * before the status changes.
 */
export function releaseBills({ db }: Actor, invoice: StoredInvoice): void {
  checkValid(invoice)
  for (const { billId, amount } of invoice.items) {
    const bill = db(bills).get(billId)
    bill.invoicedAmount = round2(bill.invoicedAmount - amount)
  }
  Object.assign(invoice, { items: [], matchedAmount: 0 })
}

export function checkValid({ status, invoiceNo }: Invoice): void {
  if (status !== 'VALID') throw new Refusal(`发票 ${invoiceNo} 已作废`, `Invoice ${invoiceNo} is void`)
}
