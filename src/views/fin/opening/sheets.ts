// The templates of the four imports.
import type { ArApKind } from '@/enums'
import type { ExcelColumn } from '@/utils/excel'
import { translate } from '@/utils/i18n'

/**
 * `more` is spread last, so it can add to the defaults and also replace them.
 */
const column = (key: string, titleKey: string, more?: Partial<ExcelColumn>): ExcelColumn => ({
  key,
  title: translate(titleKey),
  ...more,
})

/**
 * The keys code, debit and credit are what `fill` in useOpeningAccounts reads; the name is only
 * there for people. Negative amounts have no limit here, as `fill` reports them by row.
 */
export const accountSheet = () => ({
  title: translate('fin.opening.accountTab'),
  columns: [
    column('code', 'fin.opening.accountCode', { required: true, identifies: true }),
    column('name', 'fin.opening.accountName'),
    column('debit', 'fin.opening.openingDebit', { type: 'number' }),
    column('credit', 'fin.opening.openingCredit', { type: 'number' }),
  ],
  sample: { code: '1001', debit: 10_000 },
})

/**
 * The sample fills just the three required columns. Quantity and cost price have a lower bound of
 * 0, unlike the amounts in the other sheets.
 */
export const stockInSheet = () => ({
  title: translate('fin.opening.step3'),
  columns: [
    column('warehouse', 'fin.opening.warehouse', { required: true }),
    column('location', 'fin.opening.location'),
    column('materialCode', 'fin.opening.materialCode', { required: true }),
    column('materialName', 'fin.opening.materialName'),
    column('batchNo', 'fin.opening.batchNo'),
    column('qty', 'common.field.quantity', { type: 'number', required: true, min: 0 }),
    column('costPrice', 'fin.opening.costPrice', { type: 'number', min: 0 }),
    column('serialNos', 'fin.opening.serialNos'),
    column('productionDate', 'fin.opening.productionDate', { type: 'date' }),
    column('expiryDate', 'fin.opening.expiryDate', { type: 'date' }),
  ],
  sample: { warehouse: translate('fin.opening.sampleWarehouse'), materialCode: 'M0001', qty: 100 },
})

/**
 * The kind changes only the title and the sample partner; both kinds have the same columns. The
 * due date may be left empty, and the amount has no lower bound.
 */
export const billSheet = (kind: ArApKind) => ({
  title: translate(kind === 'AR' ? 'fin.opening.openingAr' : 'fin.opening.openingAp'),
  columns: [
    column('partner', 'fin.opening.partnerCol', { required: true }),
    column('billDate', 'fin.opening.billDate', { type: 'date', required: true }),
    column('dueDate', 'fin.opening.dueDate', { type: 'date' }),
    column('amount', 'common.field.amount', { type: 'number', required: true }),
    column('remark', 'common.field.remark'),
  ],
  sample: { partner: kind === 'AR' ? 'C0001' : 'S0001', billDate: '2026-01-31', amount: 10_000 },
})

/**
 * `fill` in useOpeningStock reads code, qty and amount, so renaming one of these keys breaks the
 * import. It ignores the name. Both numbers are required but unbounded; negative ones and an
 * amount without a quantity are rejected there, with the row's number.
 */
export const inventorySheet = () => ({
  title: translate('fin.opening.stockTab'),
  columns: [
    column('code', 'fin.opening.materialCode', { required: true, identifies: true }),
    column('name', 'fin.opening.materialName'),
    column('qty', 'fin.opening.openingQty', { type: 'number', required: true }),
    column('amount', 'fin.opening.openingAmount', { type: 'number', required: true }),
  ],
  sample: { code: 'M0001', qty: 100, amount: 1000 },
})
