/*
 * Turns a partner statement into the rows of a sheet and sends such rows to the printer. sheetRows
 * puts an opening-balance row ahead of the statement's lines; the rows then go to printStatement,
 * which adds header fields, totals and signature labels. The kind in the query picks the
 * customer's or the supplier's wording in both steps, so both need the query that the statement
 * was loaded with.
 */
import type {
  PartnerStatement,
  PartnerStatementLine,
  PartnerStatementQuery,
} from '@/api/fin/partnerStatement'
import { printDocuments } from '@/composables/print/printDocuments'
import { findDictItem } from '@/composables/useDict'
import type { ArApKind } from '@/enums'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { formatMoney, formatMoneyOrBlank } from '@/utils/number'

type Items = Parameters<typeof findDictItem>[0]
type Dicts = { fin_bill_source: Items; fin_settle_method: Items }

/**
 * The opening row has no statement line behind it, so every field of a line is optional here. The
 * type is redeclared because it holds the translated label instead of the line's code.
 */
export interface SheetRow extends Partial<Omit<PartnerStatementLine, 'type'>> {
  /** Its position; 0 is the opening balance. */
  id: number
  type: string
  source?: string
}

/** The texts that differ by side: the customer's, then the supplier's. */
const SIDE_TEXTS = {
  partner: ['customer', 'supplier'],
  select: ['selectCustomer', 'selectSupplier'],
  selectFirst: ['selectCustomerFirst', 'selectSupplierFirst'],
  tip: ['arTip', 'apTip'],
  increase: ['arAmount', 'apAmount'],
  decrease: ['receiptAmount', 'paymentAmount'],
  periodIncrease: ['periodAr', 'periodAp'],
  periodDecrease: ['periodReceipt', 'periodPayment'],
  title: ['customerTitle', 'supplierTitle'],
  confirm: ['customerConfirm', 'supplierConfirm'],
  BILL: ['arBill', 'apBill'],
  SETTLEMENT: ['receipt', 'payment'],
  ADVANCE: ['advanceReceipt', 'advancePayment'],
} as const

export const text = (key: string, values?: Record<string, unknown>) =>
  translate(`fin.partnerStatement.${key}`, values)

/**
 * Any kind but AR takes the second text of a pair. The line types BILL, SETTLEMENT and ADVANCE are
 * keys of the table too, so a line's type can be passed as the name.
 */
export const sideText = (kind: ArApKind, name: keyof typeof SIDE_TEXTS) =>
  text(SIDE_TEXTS[name][kind === 'AR' ? 0 : 1])

export function sheetRows(
  { opening, rows }: PartnerStatement,
  { kind, begin }: PartnerStatementQuery,
  dicts: Dicts,
): SheetRow[] {
  const lines = rows.map((line, index) => {
    const isBill = line.type === 'BILL'
    // A settlement of -50 on the AR side is labelled as a refund, one of 50 as a receipt. On the
    // other side the sign makes no difference to the label.
    const isRefund = kind === 'AR' && line.type === 'SETTLEMENT' && Number(line.decrease) < 0
    // Bills are looked up among the bill sources, all other lines among the settlement methods. A
    // code without an entry there is shown as it is.
    const label = findDictItem(
      isBill ? dicts.fin_bill_source : dicts.fin_settle_method,
      line.sourceType,
    )?.label
    // The line is spread first so that the label replaces its type code. Ids count from 1 because
    // the opening row has 0.
    return {
      ...line,
      id: index + 1,
      type: isRefund ? translate('fin.refund.refundType') : sideText(kind, line.type),
      source: joinWords(label ?? line.sourceType, isBill && line.sourceNo),
    }
  })
  // Comes first even when there are no lines. It has no increase or decrease, only a balance dated
  // at the beginning of the period.
  return [{ id: 0, type: text('opening'), bizDate: begin, balance: opening }, ...lines]
}

export function printStatement(
  statement: PartnerStatement,
  { kind, begin, end }: PartnerStatementQuery,
  rows: SheetRow[],
): Promise<void> {
  const title = sideText(kind, 'title')
  // One key names the column and reads the row, so the two can't drift apart. The balance column
  // needs another formatter than the two movement columns.
  const amounts = (key: 'increase' | 'decrease' | 'balance', format: (amount: unknown) => string) =>
    ({ key, title: text(key), align: 'right', value: (row: SheetRow) => format(row[key]) }) as const
  // The totals are the statement's own figures and aren't summed from the rows. Under the balance
  // column stands the closing balance, since running balances can't be added up.
  return printDocuments<SheetRow>(
    {
      title,
      fields: [
        [sideText(kind, 'partner'), statement.partnerName],
        [text('statementPeriod'), text('range', { begin, end })],
        [text('opening'), formatMoney(statement.opening)],
        [text('closing'), formatMoney(statement.closing)],
      ],
      columns: [
        { key: 'bizDate', title: translate('common.field.date') },
        { key: 'type', title: translate('common.field.type') },
        { key: 'docNo', title: text('docNo') },
        { key: 'source', title: text('source') },
        amounts('increase', formatMoneyOrBlank),
        amounts('decrease', formatMoneyOrBlank),
        amounts('balance', formatMoney),
        { key: 'remark', title: translate('common.field.remark') },
      ],
      rows,
      totals: {
        bizDate: text('periodTotal'),
        increase: formatMoney(statement.increase),
        decrease: formatMoney(statement.decrease),
        balance: formatMoney(statement.closing),
      },
      signs: [text('preparer'), text('financeReview'), sideText(kind, 'confirm')],
      note: text('note'),
    },
    `${title} ${statement.partnerName}`,
    'fin.partnerStatement',
  )
}
