/*
 * Lays out the documents that followed from an order as titled tables. traceSections walks through
 * the answer, skips what is empty or has no columns defined, and builds the columns of the rest
 * from COLUMNS. The small helpers above that table keep titles, widths and dictionaries in one
 * form.
 */
import type { OrderTrace } from '@/api/scm/orderTrace'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatYuan } from '@/utils/number'

/**
 * Only these fields are typed, as the sections' rows differ; the columns reach the others by field
 * name.
 */
export interface TraceRow {
  id: number
  voucherId?: number | null
  voucherNo?: string | null
}

type Column = TableColumn<TraceRow>

/**
 * The title is a key below scm.orderTrace, not finished text. What is passed as more is spread
 * last and so wins over the defaults.
 */
const plain = (title: string, field: string, width: number, more?: Column): Column => ({
  title: translate(`scm.orderTrace.${title}`),
  key: field,
  dataIndex: field,
  width,
  ...more,
})

const money = (title: string, field: string, width: number) =>
  plain(title, field, width, {
    align: 'right',
    render: formatYuan,
  })

const status = (dict: string, width = 90) => plain('status', 'status', width, { dict })

/**
 * Each entry is a function, so titles are translated when the sections are built and not once on
 * import. The Record type makes a section added to OrderTrace a type error until it has columns
 * here.
 */
const COLUMNS: Record<keyof OrderTrace, () => Column[]> = {
  tradeDocs: () => [
    plain('docNo', 'docNo', 160),
    plain('type', 'kind', 100, { dict: 'scm_trade_kind' }),
    plain('bizDate', 'bizDate', 110),
    money('amount', 'totalAmount', 120),
    plain('wmsDoc', 'wmsDocNo', 160),
  ],
  bills: () => [
    plain('no', 'billNo', 150),
    plain('source', 'sourceNo', 150),
    plain('date', 'billDate', 110),
    money('amount', 'amount', 120),
    money('settled', 'settledAmount', 120),
    status('fin_bill_status'),
    plain('voucher', 'voucherNo', 100),
  ],
  settlements: () => [
    plain('no', 'settleNo', 160),
    plain('date', 'settleDate', 110),
    money('settledOrder', 'amount', 170),
    status('sys_approve_status'),
    plain('voucher', 'voucherNo', 100),
  ],
  shipments: () => [
    plain('shipNo', 'shipNo', 160),
    plain('outDoc', 'tradeDocNo', 160),
    plain('carrier', 'carrier', 100, { dict: 'scm_carrier' }),
    plain('trackingNo', 'trackingNo', 150),
    status('scm_shipment_status'),
  ],
  inspections: () => [
    plain('inspNo', 'inspNo', 150),
    plain('inDoc', 'sourceNo', 150),
    plain('material', 'materialName', 160),
    plain('inspectQty', 'inspectQty', 90),
    plain('result', 'result', 100, { dict: 'mes_qc_result' }),
    plain('date', 'inspectDate', 110),
  ],
  plans: () => [
    plain('planNo', 'planNo', 150),
    plain('product', 'materialName', 160),
    plain('qty', 'qty', 90),
    plain('dueDate', 'dueDate', 110),
    plain('woCount', 'woCount', 80),
    plain('finished', 'finishedQty', 90),
    status('mes_plan_status'),
  ],
  projects: () => [
    plain('projectCode', 'code', 140),
    plain('projectName', 'name', 200),
    plain('progress', 'progress', 90),
    status('pm_project_status', 100),
  ],
}

/** The known sections that have rows, in the answer's order. */
export function traceSections(trace: OrderTrace) {
  // The cast only satisfies the types: at run time the answer may hold further keys, which is why
  // each is checked against COLUMNS below.
  return (Object.keys(trace) as (keyof OrderTrace)[]).flatMap((key) => {
    const rows: TraceRow[] | undefined = trace[key]
    // Without the check for an own key, an unknown section with rows would end in a call of
    // undefined. A section that is null or empty gets no heading either.
    if (!Object.hasOwn(COLUMNS, key) || !rows?.length) return []
    const title = `${translate(`scm.orderTrace.${key}`)} ${translate('scm.orderTrace.count', { n: rows.length })}`
    return { key, title, rows, columns: COLUMNS[key]() }
  })
}
