/*
 * Expands a compact table of document kinds, written as keys separated by spaces, into the full
 * list of print templates and an index of it by template key. Builder functions make the entries
 * that share a layout, and the rest are spelled out. When the module loads, each entry is split
 * into keys and printFieldName turns these into canonical names. standardPrintColumns starts from
 * the same material keys, so the ids of its columns equal the titles that the templates hold.
 */
import { translate } from '@/utils/i18n'
import { printFieldName } from './names'
import type { PrintColumn } from './printDoc'

export interface PrintTemplateColumn {
  title: string
  align?: 'right'
}

/** A kind of document that the server prints; all its texts are canonical print names. */
export interface PrintTemplate {
  key: string
  /** The group that the settings page shows it in. */
  module: string
  name: string
  fields: string[]
  columns: PrintTemplateColumn[]
  signs: string[]
  /** It prints a remark. */
  note: boolean
  /** It has header fields only. */
  slip: boolean
}

/**
 * The shorthand for a template: the plural texts hold several keys in the order they are to
 * appear, while `module` and `name` hold a single key that isn't split.
 */
interface Names {
  module: string
  name: string
  fields: string
  columns?: string
  signs?: string
  note?: boolean
  slip?: boolean
}

const MATERIAL = 'index materialCode materialName spec unit'

/**
 * Looked up by the raw key, before it becomes a canonical name, so a new column of numbers has to
 * be added here by its key. Each piece but the last needs its closing space: without it,
 * `beginYearBalance` and `endBalanceRight` would run together into one key.
 */
const NUMERIC = new Set(
  (
    'quantity taxPrice taxRate totalAmount grossWeight volume debit credit endBalance beginYearBalance ' +
    'endBalanceRight beginYearBalanceRight monthAmount yearAmount lastYearAmount amount increase decrease balance ' +
    'unitUsage requiredQty supplement issued'
  ).split(' '),
)

/**
 * The partner's key serves twice: `supplier` gives the field `supplier` and the signature
 * `supplierConfirm`, and both need a print name.
 */
const order = (name: string, partner: string, warehouse: string): Names => ({
  module: 'modScm',
  name,
  fields: `${partner} orderDate deliveryDate ${warehouse} totalAmount wholeDiscount taxAmount currencyRate version`,
  columns: `${MATERIAL} quantity taxPrice taxRate totalAmount deliveryDate`,
  signs: `prepared approved ${partner}Confirm`,
})

/**
 * `place` may hold more than one key: `warehouse location` for `salesOut` puts two columns in
 * front of `batch`.
 */
const tradeDocument = (name: string, partner: string, place = 'location'): Names => ({
  module: 'modScm',
  name,
  fields: `orderNo ${partner} warehouse bizDate wmsDocNo totalAmount wholeDiscount originalCurrency`,
  columns: `${MATERIAL} ${place} batch quantity taxPrice totalAmount serialNo`,
  signs: `prepared storekeeper ${partner}Sign`,
})

const stockDocument = (name: string, ownFields: string, places: string): Names => ({
  module: 'warehouse',
  name,
  fields: `${ownFields} bizDate sourceNo totalQty`,
  columns: `${MATERIAL} ${places} batch quantity serialNo`,
  signs: 'prepared confirmed handler',
})

/**
 * `note` has to be switched off here, since an entry that leaves it out gets a remark.
 */
const statement = (name: string, columns: string): Names => ({
  module: 'modFin',
  name,
  fields: 'preparer period unit',
  columns,
  signs: 'entityHead accountingManager tabulator',
  note: false,
})

const templates: Record<string, Names> = {
  'scm.purchaseOrder': order('purchaseOrder', 'supplier', 'receiveWarehouse'),
  'scm.salesOrder': order('salesOrder', 'customer', 'shipWarehouse'),
  'scm.purchaseIn': tradeDocument('purchaseIn', 'supplier'),
  'scm.purchaseReturn': tradeDocument('purchaseReturn', 'supplier'),
  'scm.salesOut': tradeDocument('salesOut', 'customer', 'warehouse location'),
  'scm.salesReturn': tradeDocument('salesReturn', 'customer'),
  'scm.pickList': {
    module: 'modScm',
    name: 'pickList',
    fields: 'salesOrder customer shipWarehouse shipDate prepared status',
    columns: 'index material location batch expiryDate quantity serialNo',
    signs: 'prepared picker reviewer',
  },
  'scm.wavePick': {
    module: 'modScm',
    name: 'wavePick',
    fields: 'warehouse deliveryNotice prepared status',
    columns: 'index location material batch expiryDate quantity sorting',
    signs: 'prepared picker reviewer',
  },
  'scm.packingList': {
    module: 'modScm',
    name: 'packingList',
    fields: 'salesOrder customer shipWarehouse shipDate boxCount totalGrossWeight totalVolume',
    columns: 'boxNo material quantity grossWeight volume',
    signs: 'packer reviewer customerSign',
  },
  'wms.in': stockDocument('wmsIn', 'inType inCategory inboundWarehouse', 'warehouse location'),
  'wms.out': stockDocument('wmsOut', 'outType outCategory outboundWarehouse', 'warehouse location'),
  'wms.transfer': stockDocument('transfer', 'outWarehouse inWarehouse', 'outLocation inLocation'),
  'fin.voucher': {
    module: 'modFin',
    name: 'voucher',
    fields: 'date period attachments',
    columns: 'summary account deptAux debit credit',
    signs: 'prepared approved posted finManager',
    note: false,
  },
  'fin.balanceSheet': statement(
    'balanceSheet',
    'assets lineNo endBalance beginYearBalance liabilitiesEquity lineNoRight endBalanceRight beginYearBalanceRight',
  ),
  'fin.incomeStatement': statement('incomeStatement', 'item lineNo monthAmount yearAmount lastYearAmount'),
  'fin.cashFlow': statement('cashFlow', 'item lineNo amount'),
  'fin.partnerStatement': {
    module: 'modFin',
    name: 'partnerStatement',
    fields: 'customer supplier statementPeriod beginBalance endBalance',
    columns: 'date type docNo sourceSettle increase decrease balance remark',
    signs: 'tabulator finReview customerSeal supplierSeal',
  },
  'mes.workOrder': {
    module: 'modMes',
    name: 'workOrder',
    fields: 'product bomVersion planQty planStart planFinish finishWarehouse',
    columns: `${MATERIAL} unitUsage requiredQty supplement issued`,
    signs: 'prepared productionManager warehouse',
  },
  'hr.payslip': {
    module: 'modHr',
    name: 'payslip',
    fields:
      'empName empNo dept attendance baseSalary allowance overtimePay pieceWage performanceBonus ' +
      'otherBonus attendanceDeduction grossPay socialInsurance housingFund specialDeduction incomeTax otherDeduction netPay remark',
    note: false,
    slip: true,
  },
}

/**
 * Entries without columns or signatures, such as the payslip, get empty lists. The filter drops
 * empty pieces, so a doubled space between keys does no harm.
 */
const split = (keys = '') => keys.split(' ').filter(Boolean)
/**
 * Every key in the table must be known to printFieldName: the assertion only satisfies the type
 * checker and checks nothing when the code runs.
 */
const canonical = (key: string) => printFieldName(key)!

/**
 * Built once, in the order of the table. The column `quantity` becomes its canonical title with
 * `align: 'right'`, whereas `location` gets no `align` at all, because spreading `false` adds
 * nothing.
 */
export const printTemplateRegistry: readonly PrintTemplate[] = Object.entries(templates).map(
  ([key, names]) => ({
    key,
    module: canonical(names.module),
    name: canonical(names.name),
    fields: split(names.fields).map(canonical),
    columns: split(names.columns).map((column) => ({
      title: canonical(column),
      ...(NUMERIC.has(column) && { align: 'right' as const }),
    })),
    signs: split(names.signs).map(canonical),
    note: names.note ?? true,
    slip: names.slip ?? false,
  }),
)

/**
 * Holds the same objects as the list, not copies. The type admits `undefined`, so callers must
 * deal with a key that has no template.
 */
export const printTemplatesByKey: Readonly<Record<string, PrintTemplate | undefined>> = Object.fromEntries(
  printTemplateRegistry.map((template) => [template.key, template]),
)

/** The columns that every table of materials begins with. */
export function standardPrintColumns<Row extends object>(): PrintColumn<Row>[] {
  // Titles are translated at each call, while the ids stay canonical. `index` is no field of the
  // row, so it is counted from the position: the row at index 0 shows 1.
  return split(MATERIAL).map((key) => ({
    title: translate(`print.name.${key}`),
    id: canonical(key),
    ...(key === 'index' ? { value: (_row: Row, index: number) => index + 1 } : { key }),
  }))
}
