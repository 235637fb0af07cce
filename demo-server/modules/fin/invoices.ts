/*
 * Offers the invoices over HTTP: registering, importing, matching to bills, certifying and
 * cancelling, along with a report on what is still to be invoiced. The invoice book changes the
 * invoices and bills together, and the routes add what depends on the request. Demo invoices are
 * made from existing bills through the same functions. The report works from the matched items and
 * not from the bills' running totals, so it can look back to an earlier day.
 */
import type { Bill, BillAllocation } from '../../../src/api/fin/bill.ts'
import type { InvoiceBillMatch, InvoicePayload, UninvoicedRow } from '../../../src/api/fin/invoice.ts'
import type { InvoiceKind } from '../../../src/enums.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills, partnerOf, showBill, type StoredBill } from '../../books/bills.ts'
import { day, periodOf } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import {
  BILL_KINDS,
  checkValid,
  invoices,
  matchBills,
  openForInvoicing,
  registerInvoice,
  releaseBills,
  uninvoiced,
} from './invoiceBook.ts'
import { importInvoices, readInvoiceXml, type ReadInvoice } from './invoiceImport.ts'
import { receivablesGroup } from './menuGroups.ts'

const [read, write] = [{ perm: 'fin:invoice:list' }, { perm: 'fin:invoice:edit' }]

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      receivablesGroup({
        id: 7150,
        name: ['发票管理', 'Invoices'],
        path: 'invoice',
        component: 'fin/invoice/index',
        icon: 'FileProtectOutlined',
        perms: read.perm,
        roles: ['accountant'],
        buttons: { [write.perm]: ['维护发票', 'Keep invoices'] },
      }),
    ],
  },

  records: { fin_invoice: ['/fin/invoice', 'fin:invoice:edit'] },
  history({ db, on, monthly }) {
    monthly(25, 'book', 'accountant', (by) => {
      // Takes bills more than ten days old that have no invoice at all. An invoiced bill drops out
      // by itself next month, as matching raises its invoicedAmount.
      const due = db(bills).rows.filter(
        (bill) => !bill.invoicedAmount && bill.billDate < day(-10) && bill.sourceType !== 'NOTE',
      )
      // The invoice is made for the bill's full amount, so the match covers both completely.
      for (const bill of due)
        matchBills(by, invoiceFor(by, bill, true), [{ billId: bill.id, amount: bill.amount }])
    })
    on(0, 'book', 'accountant', (by) => {
      // Leaves one void invoice and its valid replacement for each kind. Neither is matched, so
      // the status can be set directly with no bill to release.
      for (const kind of ['AR', 'AP']) {
        const bill = db(bills).rows.find((each) => each.kind === kind && !each.invoicedAmount)
        if (!bill) continue
        Object.assign(invoiceFor(by, bill, false), { status: 'VOID', remark: '抬头有误，已重开' })
        invoiceFor(by, bill, false)
      }
    })
  },

  routes({ db, get, post, resource }) {
    resource('/fin/invoice', invoices, {
      only: ['list', 'get'],
      perms: { read: read.perm, write: write.perm },
      search: ['invoiceNo', 'remark'],
      filters: {
        // Void invoices are left out: cancelling resets their matched amount to 0, and they would
        // otherwise all show up as unmatched.
        unmatched: (row, value) =>
          value !== 'true' || (row.status === 'VALID' && row.matchedAmount !== row.amount),
      },
      // Stored items hold just a bill id and an amount; the detail view adds the bill's numbers
      // and total.
      detail: ({ items }) => ({ items: items.map((item, index) => showMatch(db, item, index)) }),
      actions: {
        match: (invoice, call) => matchBills(call, invoice, call.body.items as BillAllocation[]),
        unmatch: (invoice, call) => releaseBills(call, invoice),
        // A certified invoice must lose its certification first. The bills are released before the
        // status is set, because releaseBills refuses an invoice that is already void.
        cancel(invoice, call) {
          if (invoice.certifyPeriod)
            throw new Refusal('发票已认证，请先取消认证', 'Cancel the certification first')
          releaseBills(call, invoice)
          invoice.status = 'VOID'
        },
      },
    })
    get<Bill[]>(
      '/fin/invoice/open-bills',
      ({ query }) =>
        openForInvoicing(db, { kind: query.kind as InvoiceKind, partnerId: Number(query.partnerId) }).map(
          (bill) => showBill(db, bill),
        ),
      read,
    )
    get(
      '/fin/invoice/uninvoiced',
      ({ query }) => uninvoicedReport(db, query.kind as InvoiceKind, query.asOf ?? day()),
      read,
    )
    post<number, InvoicePayload>(
      '/fin/invoice',
      (call) => {
        // The items are taken out because a new invoice starts with none; matchBills then adds
        // them and raises the bills along with them. Without items it leaves the matched amount at
        // 0.
        const { items = [], ...values } = call.body
        const invoice = registerInvoice(call, values)
        matchBills(call, invoice, items)
        return invoice.id
      },
      write,
    )
    post<void, { ids: number[]; period: number | null }>(
      '/fin/invoice/certify',
      ({ body }) => {
        // Every invoice is fetched before the loop changes the first one.
        for (const invoice of body.ids.map((id) => db(invoices).get(id))) {
          checkValid(invoice)
          const { kind, invoiceType, invoiceNo } = invoice
          // A period certifies, and only input invoices of a special type qualify. Null takes the
          // certification away again, which any valid invoice allows.
          if (body.period && (kind !== 'INPUT' || !invoiceType.endsWith('SPECIAL'))) {
            throw new Refusal(
              `发票 ${invoiceNo} 不是进项专用发票，不能认证`,
              `${invoiceNo} is no special input invoice`,
            )
          }
          invoice.certifyPeriod = body.period
        }
      },
      write,
    )
    post<unknown, { rows: ReadInvoice[] }>(
      '/fin/invoice/import',
      (call) => importInvoices(call, 'EXCEL', call.body.rows),
      write,
    )
    post(
      '/fin/invoice/import-xml',
      async (call) => {
        const { files } = await call.upload()
        return importInvoices(
          call,
          'XML',
          files.map(({ data }, index) => ({ rowNum: index + 1, data: readInvoiceXml(String(data)) })),
        )
      },
      write,
    )
  },
})

/**
 * The id is the position in the list from 1, there for the view and not stored.
 */
function showMatch(db: Database, { billId, amount }: BillAllocation, index: number): InvoiceBillMatch {
  const { billNo, sourceNo, amount: billAmount } = db(bills).get(billId)
  return { id: index + 1, billNo, sourceNo, billAmount, amount }
}

/**
 * Shows by partner what was billed but not yet invoiced on the given day, leaving out bills that
 * come from notes.
 */
function uninvoicedReport(db: Database, kind: InvoiceKind, asOf: string): UninvoicedRow[] {
  const covered = new Map<number, number>()
  // The bills' own invoicedAmount also includes later invoices, so coverage is added up again from
  // those dated up to the day. Cancelled invoices add nothing, as their items were emptied.
  for (const { items } of db(invoices).rows.filter(({ invoiceDate }) => invoiceDate <= asOf)) {
    for (const { billId, amount } of items) covered.set(billId, (covered.get(billId) ?? 0) + amount)
  }
  // The map makes copies carrying the coverage of that day, so uninvoiced can be reused without
  // touching the stored bills.
  const open = db(bills)
    .rows.filter(
      (bill) => bill.kind === BILL_KINDS[kind] && bill.billDate <= asOf && bill.sourceType !== 'NOTE',
    )
    .map((bill) => ({ ...bill, invoicedAmount: covered.get(bill.id) ?? 0 }))
    .filter(uninvoiced)
  // The partner ids come from the open bills themselves, so each group has at least one bill and
  // own[0] exists.
  return [...new Set(open.map(({ partnerId }) => partnerId))].map((partnerId) => {
    const own = open.filter((bill) => bill.partnerId === partnerId)
    // Tax is shared out by the part not invoiced: a bill of 1130 with 130 tax and 565 left counts
    // 130 × 565 / 1130 = 65.
    return {
      partnerId,
      partnerName: partnerOf(db, own[0]!).name,
      billCount: own.length,
      amount: sumOf(own, ({ amount }) => amount),
      invoiced: sumOf(own, ({ invoicedAmount }) => invoicedAmount),
      uninvoiced: sumOf(own, uninvoiced),
      uninvoicedTax: round2(sumOf(own, (bill) => (bill.taxAmount * uninvoiced(bill)) / bill.amount)),
    }
  })
}

/**
 * The invoice number grows by 137 with every stored invoice, so two made on the same day differ as
 * long as the first is inserted before the second is built. A certification period is set only for
 * payables with tax, in line with what the certify route accepts.
 */
function invoiceFor(by: Actor, { kind, partnerId, amount, taxAmount }: StoredBill, isCertified: boolean) {
  return registerInvoice(by, {
    kind: kind === 'AR' ? 'OUTPUT' : 'INPUT',
    partnerId,
    invoiceNo: `${day().slice(2, 4)}3220000${41_820_000_000 + by.db(invoices).rows.length * 137}`,
    invoiceType: taxAmount ? 'E_SPECIAL' : 'E_NORMAL',
    invoiceDate: day(),
    amount,
    taxAmount,
    certifyPeriod: isCertified && kind === 'AP' && taxAmount ? periodOf(day()) : null,
  })
}
