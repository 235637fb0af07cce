/*
 * Feeds made-up numbers to pages, printouts, workbooks and figure helpers, then searches the
 * output for them as text. One table of cases checks that each number of a record appears, a
 * second that column sums include all rows, and a third that documents in dollars show no yuan
 * sign. Pages get their data from a stubbed apiClient.get, while printing and the Excel export are
 * mocked, so that the arguments of their last call can be read as the output.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { apiClient } from '@/api/client'
import SalesContractFacts from '@/components/crm/contract/SalesContractFacts.vue'
import BillPage from '@/components/fin/bills/BillPage.vue'
import { printVoucher } from '@/components/fin/printVoucher'
import StatementLines from '@/components/fin/StatementLines.vue'
import OrderChangeList from '@/components/scm/order/detail/OrderChangeList.vue'
import OrderDetailLines from '@/components/scm/order/detail/OrderDetailLines.vue'
import OrderFacts from '@/components/scm/order/detail/OrderFacts.vue'
import { printOrder } from '@/components/scm/order/detail/printOrder'
import { printTradeDoc } from '@/components/scm/trade/printTradeDoc'
import { printStockDoc } from '@/components/wms/doc/printStockDoc'
import { normalizePrintDoc } from '@/composables/print/document'
import { printDocuments } from '@/composables/print/printDocuments'
import { testRouter } from '@/composables/testing'
import { exportExcel } from '@/utils/excel'
import { summaryFigures } from '@/views/crm/customer/customer'
import VarianceReport from '@/views/fin/cost/VarianceReport.vue'
import { planFigures } from '@/views/fin/fund-plan/planSummary'
import InvoiceList from '@/views/fin/invoice/InvoiceList.vue'
import InvoiceReportTab from '@/views/fin/invoice/InvoiceReportTab.vue'
import { printStatement } from '@/views/fin/partner-statement/statementSheet'
import BalanceLine from '@/views/fin/voucher/BalanceLine.vue'
import { exportAttendanceSummary } from '@/views/hr/attendance/summarySheet'
import RunHead from '@/views/hr/payroll/RunHead.vue'
import AssetsPage from '@/views/jxc/assets/index.vue'
import { businessFigures } from '@/views/jxc/business/overview'
import { printWorkOrder } from '@/views/mes/wo/printWorkOrder'
import { keyFigures } from '@/views/pm/accounting/figures'
import ContractFacts from '@/views/scm/contract/ContractFacts.vue'
import { printPackingList } from '@/views/scm/delivery/printouts'

// The mocks record their calls instead of printing or writing a file; printed and exported read
// those records.
vi.mock('@/composables/print/printDocuments')
vi.mock('@/utils/excel')

/**
 * Takes a print that has already been started and waits for it, because the call to printDocuments
 * may come only after other asynchronous work.
 */
async function printed(print: Promise<void>): Promise<unknown> {
  await print
  // The type in third place is needed to normalize the documents; the second argument is skipped.
  const [docs, , type] = vi.mocked(printDocuments).mock.lastCall!
  // Printing accepts one document or a list of them; wrapping and flattening turns both into a
  // list.
  return [docs].flat().map((doc) => normalizePrintDoc(doc, type))
}

/** What a page shows when the server answers this. */
async function shown(page: Component, answer?: object, props?: object): Promise<string> {
  // Requests with "dict" in their path get an empty list. Any other GET gets the same answer
  // whatever its path, so a case can supply only one kind of response.
  vi.spyOn(apiClient, 'get').mockImplementation(
    async (path) => (path.includes('dict') ? [] : answer) as never,
  )
  const wrapper = mount(page, { props, global: { plugins: [testRouter()] } })
  // Before the pending requests have settled, the text would lack the answer's numbers.
  await flushPromises()
  return wrapper.text()
}

/**
 * The counterpart of shown for workbooks: the result is the argument list of the last export, with
 * no page mounted.
 */
async function exported(answer: object, run: () => Promise<void>): Promise<unknown> {
  vi.spyOn(apiClient, 'get').mockImplementation(
    async (path) => (path.includes('dict') ? [] : answer) as never,
  )
  await run()
  return vi.mocked(exportExcel).mock.lastCall
}

/** Each field becomes a number that no other one has. */
let last = 1000
/**
 * The first call starts at 1001.5, the next name gets 1002.5, and the counter runs on through the
 * whole file. The half marks a value as a figure to look for, which numbersOf relies on, and
 * halves are exact in binary, so their text has no rounding noise.
 */
const figures = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, (last += 1) + 0.5])) as Record<Name, number>

/**
 * With never as its parameter, output can be given functions that each expect their own record
 * type; the test has to cast the record when it calls them.
 */
interface Case {
  record: object
  output: (record: never) => unknown
}

/**
 * Numbers made by figures must turn up in the output. Whole numbers such as a period or a version
 * are only there because the code under test needs them. A field added to a record through figures
 * is checked without any further change.
 */
const cases: Record<string, Case> = {
  'the printout of an order': {
    record: {
      currency: 'CNY',
      ...figures('totalAmount', 'taxAmount', 'wholeDiscount'),
      items: [figures('qty', 'price', 'taxRate', 'amount')],
    },
    output: (order) => printed(printOrder('sales', order)),
  },
  'the printout of a delivery in dollars': {
    record: {
      currency: 'USD',
      ...figures('totalAmount', 'wholeDiscount', 'amountFc', 'exchangeRate'),
      items: [figures('qty', 'price', 'amount')],
    },
    output: (doc) => printed(printTradeDoc('salesOut', doc)),
  },
  'the printout of a stock document': {
    record: { ...figures('totalQty'), items: [figures('qty')] },
    output: (doc) => printed(printStockDoc('in', doc, {})),
  },
  'the printout of a voucher': {
    record: {
      period: 202601,
      ...figures('attachmentCount', 'totalDebit', 'totalCredit'),
      entries: [figures('debit'), figures('credit')],
    },
    output: (voucher) => printed(printVoucher(voucher)),
  },
  'the printout of a statement': {
    record: {
      ...figures('opening', 'increase', 'decrease', 'closing'),
      rows: [figures('increase', 'decrease', 'balance')],
    },
    // The rows are passed a second time on their own, as printStatement takes the lines to print
    // separately from the statement.
    output: (statement: { rows: [] }) =>
      printed(printStatement(statement as never, { kind: 'AR' } as never, statement.rows)),
  },
  'the printout of a work order': {
    record: {
      ...figures('qty'),
      ops: [],
      materials: [figures('unitQty', 'requiredQty', 'supplementQty', 'issuedQty')],
    },
    output: (order) => printed(printWorkOrder(order)),
  },
  'the packing list': {
    record: { boxes: [{ ...figures('weight', 'volume'), items: [figures('qty')] }] },
    // The delivery itself is empty, so only the figures of the boxes and their items are looked
    // for.
    output: ({ boxes }: { boxes: [] }) => printed(printPackingList({} as never, boxes)),
  },
  'the figures of a project': {
    record: figures(
      ...(['progress', 'plannedRate', 'contractAmount', 'contractNet', 'revenue', 'laborCost'] as const),
      ...([
        'expenseCost',
        'actualCost',
        'budget',
        'grossProfit',
        'grossMargin',
        'billed',
        'received',
      ] as const),
    ),
    output: keyFigures,
  },
  'the figures of a customer': {
    record: figures('salesAmount', 'orderCount', 'arBalance', 'wonCount', 'wonAmount', 'openTickets'),
    output: summaryFigures,
  },
  'the figures of the fund plan': {
    record: { ...figures('opening'), periods: [figures('totalIn', 'totalOut')] },
    output: planFigures,
  },
  'the figures of a payroll': {
    record: figures('headcount', 'grossTotal', 'personalTotal', 'taxTotal', 'netTotal', 'companyTotal'),
    // The figures come in through the props, so the server's answer can stay empty.
    output: (run) => shown(RunHead, {}, { run, reload: () => {} }),
  },
  'the figures of the cost variances': {
    record: {
      versionId: 1,
      costRun: true,
      orders: [],
      total: figures(
        ...(['stdTotal', 'actualTotal', 'totalVariance', 'materialPrice', 'materialUsage'] as const),
        ...(['laborRate', 'laborEfficiency', 'overheadSpending', 'overheadEfficiency'] as const),
      ),
    },
    // Here the record is the server's answer, and the props only name the month.
    output: (report) => shown(VarianceReport, report, { period: 202601 }),
  },
  "the figures of the company's assets": {
    record: {
      ...figures('cashBalance', 'bankBalance', 'inventoryAmount', 'netAssets'),
      balances: figures(
        ...(['arBalance', 'arOverdue', 'notesReceivable', 'advancePaid'] as const),
        ...(['apBalance', 'notesPayable', 'advanceReceived'] as const),
      ),
      funds: [],
      inventoryByWarehouse: [],
      inventoryByCategory: [],
      topReceivables: [],
      topPayables: [],
    },
    // The lists in the record are empty, so the figures have to appear in the page's own totals
    // instead of in table rows.
    output: (assets) => shown(AssetsPage, assets),
  },
  'the workbook of a month of attendance': {
    record: figures(
      ...(['monthDays', 'shouldDays', 'actualDays', 'lateCount', 'earlyCount'] as const),
      ...(['missingCount', 'absentDays', 'overtimeHours'] as const),
    ),
    // The record is wrapped in a list, since the export reads many rows from the server.
    output: (row) => exported([row], () => exportAttendanceSummary({ period: 202601 })),
  },
}

/** The numbers of a record, however deep, by their fields. */
const numbersOf = (record: object): [field: string, value: number][] =>
  Object.entries(record).flatMap(([field, value]) => {
    // Arrays are objects too, so items and entries are searched as well. A record must not hold
    // null, which also has the type "object" and would make Object.entries throw.
    if (typeof value === 'object') return numbersOf(value as object)
    // Whole numbers are passed over, which leaves the values from figures.
    return typeof value === 'number' && !Number.isInteger(value) ? [[field, value]] : []
  })

// The field names that were not found are compared with an empty list, so a failure names what is
// missing.
test.each(Object.entries(cases))('every number of the record is in %s', async (_, { record, output }) => {
  // Serializing makes texts, lists and objects searchable in the same way. Thousands separators
  // are then removed, so that "1,001.50" becomes "1001.50", in which "1001.5" is found.
  const text = JSON.stringify(await output(record as never)).replaceAll(/(?<=\d),(?=\d{3})/g, '')
  expect(numbersOf(record).filter(([, value]) => !text.includes(String(value)))).toEqual([])
})

/** Of the first field the rows have 1, 10 and 100, of the second one twice as much, and so on. */
const rowsOf = (...fields: string[]) =>
  [1, 10, 100].map((amount, id) => ({
    id,
    ...Object.fromEntries(fields.map((field, index) => [field, amount * (index + 1)])),
  }))

/**
 * The order of the fields matters, as it sets their sums: 111 for the first, 222 for the second,
 * then 333 and 444. A row left out changes the digits: without the 10, the first sum would be 101.
 */
const sums: Record<string, [fields: string[], output: (rows: never[]) => unknown]> = {
  'the packing list': [
    ['weight', 'volume'],
    (boxes) =>
      printed(printPackingList({} as never, boxes.map((box: object) => ({ ...box, items: [] })) as never)),
  ],
  'the figures of the fund plan': [
    ['totalIn', 'totalOut'],
    (periods) => planFigures({ opening: 0, periods } as never),
  ],
  'the business overview': [['receipt', 'payment', 'net'], (cash) => businessFigures({ cash })],
  'the form of a voucher': [['debit', 'credit'], (rows) => shown(BalanceLine, {}, { rows })],
  'a statement': [['amount'], (lines) => shown(StatementLines, {}, { lines })],
  'the invoices that are missing': [
    ['amount', 'invoiced', 'uninvoiced', 'uninvoicedTax'],
    (rows) => shown(InvoiceReportTab, rows, { reportKind: 'INPUT', asOf: '2026-01-31' }),
  ],
  'the invoices': [
    ['amount', 'taxAmount'],
    (rows) => {
      // The rows from rowsOf hold only numbers, so the status is added here.
      const records = rows.map((row: object) => ({ ...row, status: 'VALID' }))
      return shown(InvoiceList, { records, total: 3 }, { kind: 'INPUT' })
    },
  ],
  'the bills': [
    ['amount', 'settledAmount'],
    (records) => shown(BillPage, { records, total: 3 }, { kind: 'ar' }),
  ],
}

// Looks for 111 times the position of each field. The largest sum is 444, so there are no
// thousands separators to remove.
test.each(Object.entries(sums))('the sums in %s leave nothing out', async (_, [fields, output]) => {
  const text = JSON.stringify(await output(rowsOf(...fields) as never[]))
  expect(fields.filter((_field, index) => !text.includes(String(111 * (index + 1))))).toEqual([])
})

/**
 * Shared by the order page, its lines and its printout, so the same dollar amounts go through all
 * three.
 */
const order = {
  currency: 'USD',
  exchangeRate: 7,
  ...figures('totalAmount', 'taxAmount', 'discountAmount', 'wholeDiscount', 'closeAdjust'),
  items: [{ id: 1, ...figures('qty', 'price', 'origPrice', 'amount') }],
}
/**
 * One record serves both the purchase and the sales contract.
 */
const contract = {
  currency: 'USD',
  ...figures('amount', 'totalAmount', 'wholeDiscount', 'discountAmount', 'orderedAmount', 'amountLimit'),
}

// Each case is a function, so that its page is mounted and its answer stubbed only when its own
// test runs; started together, they would replace each other's stub of apiClient.get.
test.each<[string, () => unknown]>([
  ['an order', () => shown(OrderFacts, {}, { kind: 'purchase', order, chatKind: 'purchaseOrder' })],
  ['a line of an order', () => shown(OrderDetailLines, {}, { kind: 'sales', order })],
  [
    'a change of an order',
    () =>
      shown(
        OrderChangeList,
        [{ id: 1, ...figures('oldAmount', 'newAmount', 'newWholeDiscount'), items: [figures('newPrice')] }],
        { kind: 'sales', orderId: 1, currency: 'USD' },
      ),
  ],
  ['the printout of an order', () => printed(printOrder('purchase', order as never))],
  ['a purchase contract', () => shown(ContractFacts, {}, { contract })],
  ['a sales contract', () => shown(SalesContractFacts, {}, { contract, orders: [] })],
])('%s in dollars shows no yuan', async (_, output) => {
  const text = JSON.stringify(await output())
  // What it comes to in yuan is named so.
  expect(text.replaceAll('≈ ¥', '')).not.toContain('¥')
  // An empty output would show no yuan sign either, so the dollars must be seen as well.
  expect(text).toMatch(/\$|USD/)
})
