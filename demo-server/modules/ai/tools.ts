// What the stand-in can look up, for answers and for reports.
import type { Text } from '../../answers.ts'
import { bills, isOverdue, openAmount, partnerOf } from '../../books/bills.ts'
import { quantityOf } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { openWorkOrders } from '../mes/workOrderBook.ts'
import { isApproved, orderedValue, orders } from '../scm/orderBook.ts'
import { materials } from '../wms/catalogue.ts'
import { isLowStock } from '../wms/docBook.ts'

/**
 * Cells are flat and looked up by field name, so the names in a tool's gist must be keys of the
 * rows it returns.
 */
export type ToolRow = Record<string, string | number | null>

/**
 * Both dates are compared as plain strings with order dates, so they must have the same year-first
 * form for the order to come out right.
 */
export interface Question {
  text: string
  beginDate: string
  endDate: string
}

export interface Tool {
  name: string
  label: Text
  perm: string
  /** Words that ask for it. */
  signs: RegExp
  /** It reads the question's dates; the others tell how things are now. */
  dated?: boolean
  /** The most telling row first. */
  rows: (db: Database, question: Question) => ToolRow[]
  /** The fields that name a row and that measure it, with the measure's name. */
  gist: [name: string, figure: string, measure: Text]
  /** What the rows are, where the label alone would promise more. */
  heading?: (rows: ToolRow[]) => Text
}

/**
 * Returns a new array and leaves the given one as it was. A null cell counts as 0, and rows that
 * tie keep their earlier order.
 */
const largestFirst = (rows: ToolRow[], field: string) =>
  rows.toSorted((a, b) => Number(b[field]) - Number(a[field]))

/**
 * Shared by the sales and the purchase tool. The field argument becomes the key that holds the
 * partner's name, so it must be the same as the first item of the calling tool's gist.
 */
function byPartner(
  db: Database,
  kind: 'sales' | 'purchase',
  { beginDate, endDate }: Question,
  field: string,
) {
  // Both ends are included: an order dated on beginDate or on endDate counts. Orders that aren't
  // approved never reach the sums.
  const placed = db(orders[kind]).rows.filter(
    (order) => isApproved(order) && beginDate <= order.orderDate && order.orderDate <= endDate,
  )
  // The Set leaves one entry for each name written on the orders. Five orders placed under two
  // names give two rows, whose orderCount values add up to 5.
  const rows = [...new Set(placed.map(({ partnerName }) => partnerName))].map((name) => {
    const own = placed.filter(({ partnerName }) => partnerName === name)
    return { [field]: name, orderCount: own.length, amount: orderedValue(own) }
  })
  return largestFirst(rows, 'amount')
}

/**
 * Gives one row for each late bill, not for each partner, so a partner with two late bills is
 * listed twice. Plain dates parse as UTC midnight, which makes the difference whole days: due
 * 2024-03-01 and today 2024-03-11 gives 864,000,000 ms, or 10 days.
 */
function overdue(db: Database, kind: 'AR' | 'AP') {
  const late = db(bills).rows.filter((bill) => bill.kind === kind && isOverdue(bill))
  const rows = late.map((bill) => ({
    partnerName: partnerOf(db, bill).name,
    docNo: bill.billNo,
    dueDate: bill.dueDate,
    overdueDays: (Date.parse(day()) - Date.parse(bill.dueDate)) / 86_400_000,
    balance: openAmount(bill),
  }))
  return largestFirst(rows, 'balance')
}

/** Of the materials that the question names; if it names none, of those below their safety stock. */
function stockRows(db: Database, { text }: Question): ToolRow[] {
  // Templates and materials whose status isn't 1 drop out first, so naming one in the question
  // doesn't bring it up.
  const all = db(materials).rows.filter(({ status, isTemplate }) => status === 1 && !isTemplate)
  // Only the question is upper-cased, so a code stored in capitals is found however it was typed:
  // "m-001" finds M-001. Names must appear exactly as stored.
  const named = all.filter(({ code, name }) => text.toUpperCase().includes(code) || text.includes(name))
  // A named material is shown even when it has plenty of stock. The low-stock check runs only when
  // the question names none.
  return (named.length ? named : all.filter(({ id }) => isLowStock(db, id))).map((material) => ({
    materialCode: material.code,
    materialName: material.name,
    unit: material.unit,
    onHandQty: quantityOf(db, material.id),
    safetyStock: material.safetyStock,
  }))
}

/**
 * Each entry ties a query to its words, permission and summary. The three gist parts are used by
 * position in describeRows, and the first two must be keys of that tool's rows.
 */
export const TOOLS: Tool[] = [
  {
    name: 'query_stock',
    label: ['库存', 'Stock'],
    perm: 'wms:stock:list',
    signs: /库存|物料|stock|material/i,
    rows: stockRows,
    gist: ['materialCode', 'onHandQty', ['现存数量', 'On hand']],
    // Decided from the rows themselves, as stockRows doesn't tell which of its two ways it took.
    // An empty list passes too, which fits: rows are empty only when nothing was named and nothing
    // is low. One named material with 50 on hand against 10 turns the heading back into plain
    // stock.
    heading: (rows) =>
      rows.every(({ onHandQty, safetyStock }) => Number(onHandQty) < Number(safetyStock))
        ? ['低于安全库存的物料', 'Materials below safety stock']
        : ['库存', 'Stock'],
  },
  {
    name: 'sales_by_customer',
    label: ['销售订单', 'Sales orders'],
    perm: 'scm:sales:list',
    signs: /销售|客户|sales|customer/i,
    dated: true,
    // Uses the question's dates, hence the dated flag; the key given here is the one that gist
    // names.
    rows: (db, question) => byPartner(db, 'sales', question, 'customerName'),
    gist: ['customerName', 'amount', ['订单金额（元）', 'Ordered (CNY)']],
  },
  {
    name: 'purchases_by_supplier',
    label: ['采购订单', 'Purchase orders'],
    perm: 'scm:purchase:list',
    signs: /采购|供应商|purchas|supplier/i,
    dated: true,
    rows: (db, question) => byPartner(db, 'purchase', question, 'supplierName'),
    gist: ['supplierName', 'amount', ['订单金额（元）', 'Ordered (CNY)']],
  },
  {
    name: 'overdue_receivables',
    label: ['逾期应收', 'Overdue receivables'],
    perm: 'fin:ar:list',
    signs: /应收|欠款|receivable/i,
    // Takes no question: what is overdue is measured against today, so this tool isn't marked as
    // dated.
    rows: (db) => overdue(db, 'AR'),
    gist: ['partnerName', 'balance', ['逾期金额（元）', 'Overdue (CNY)']],
  },
  {
    name: 'overdue_payables',
    label: ['逾期应付', 'Overdue payables'],
    perm: 'fin:ap:list',
    signs: /应付|payable/i,
    rows: (db) => overdue(db, 'AP'),
    gist: ['partnerName', 'balance', ['逾期金额（元）', 'Overdue (CNY)']],
  },
  {
    name: 'open_work_orders',
    label: ['未完工工单', 'Open work orders'],
    perm: 'mes:wo:list',
    signs: /工单|生产|work order|production/i,
    // Keeps the order in which openWorkOrders returns them, with no sorting of its own.
    rows: (db) =>
      openWorkOrders(db).map(({ woNo, materialId, qty, finishedQty, planEnd }) => {
        return { woNo, productName: db(materials).get(materialId).name, qty, finishedQty, planEnd }
      }),
    gist: ['woNo', 'finishedQty', ['完工数量', 'Finished']],
  },
]

/**
 * Limits the table only. The count and the total above it still cover all rows.
 */
const LISTED = 5

/** A tool's rows in a few lines of Markdown. */
export function describeRows(
  { label, gist: [name, figure, measure], heading: headingOf }: Tool,
  rows: ToolRow[],
  say: Call['say'],
): string {
  // The heading is worked out before the check for emptiness, so an empty answer still says what
  // was looked for.
  const heading = `## ${say(...(headingOf?.(rows) ?? label))}\n\n`
  if (!rows.length) return heading + say('没有符合条件的记录。', 'Nothing matches.')
  // Groups thousands and keeps at most two decimals: 1234.567 is shown as 1,234.57.
  const number = (value: unknown) => Number(value).toLocaleString('en', { maximumFractionDigits: 2 })
  const total = number(sumOf(rows, (row) => Number(row[figure])))
  // Puts a backslash before characters that Markdown would act on. Without it, a name such as A|B
  // would split its table row into an extra cell.
  const plain = (value: unknown) => String(value).replace(/[\\`*_[\]<>|]/g, '\\$&')
  const lines = rows.slice(0, LISTED).map((row) => `| ${plain(row[name])} | ${number(row[figure])} |`)
  // The heading already ends in a blank line and is joined to the summary as one piece. The empty
  // string after it leaves the blank line that sets the table apart from the paragraph. With eight
  // rows, the summary says 8 and the table shows the first five.
  return [
    heading +
      say(`共 **${rows.length}** 条，合计 **${total}**。`, `**${rows.length}** rows, **${total}** in all.`),
    '',
    `| ${say('名称', 'Name')} | ${say(...measure)} |`,
    '| --- | ---: |',
    ...lines,
  ].join('\n')
}

export const STAND_IN: Text = [
  '> 演示服务器没有模型：以上内容按固定规则由业务数据整理而成。',
  '> The demo server has no model: fixed rules made this from the business data.',
]
