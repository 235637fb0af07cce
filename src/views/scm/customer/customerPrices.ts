/*
 * Defines the columns for importing customer prices and exports stored prices to a workbook built
 * on the same columns. The export puts descriptive columns after them and turns each row into
 * cells in column order.
 */
import { exportCustomerPrices, type CustomerPriceExportRow } from '@/api/scm/pricing'
import { exportExcel, type ExcelColumn } from '@/utils/excel'
import { translate } from '@/utils/i18n'
import { numberOrNull } from '@/utils/number'

type Column = ExcelColumn & { key: keyof CustomerPriceExportRow }

const text = (name: string) => translate(`pricing.customerPrice.${name}`)

export const customerPriceSample = {
  customerCode: 'C0001',
  materialCode: 'M0001',
  price: 99.5,
  taxRate: 13,
  remark: '',
}

export function customerPriceColumns(withCustomer: boolean): Column[] {
  const columns: Column[] = [
    { key: 'customerCode', title: text('customerCode'), required: true, identifies: true, width: 16 },
    { key: 'materialCode', title: text('materialCode'), required: true, identifies: true, width: 16 },
    { key: 'price', title: text('price'), type: 'number', required: true, min: 0, width: 14 },
    { key: 'taxRate', title: text('taxRateCol'), type: 'number', percent: true, min: 0, max: 100, width: 12 },
    { key: 'remark', title: text('remark'), width: 24 },
  ]
  // Cuts off customerCode by position, so it has to stay the first column.
  return withCustomer ? columns : columns.slice(1)
}

/** The import's columns come first, so that the file can be imported again. */
export async function exportCustomerPriceWorkbook(
  query: Parameters<typeof exportCustomerPrices>[0],
  name = text('exportName'),
): Promise<void> {
  const rows = await exportCustomerPrices(query)
  const described: Column[] = [
    { key: 'customerName', title: text('customerName'), width: 24 },
    { key: 'materialName', title: text('materialName'), width: 24 },
    { key: 'spec', title: text('spec'), width: 16 },
    { key: 'unit', title: text('unit'), width: 8 },
  ]
  // When the query names a customer, both customer columns drop out, each being first in its list:
  // 4 + 3 = 7 columns instead of 5 + 4 = 9. Number columns are converted by `numberOrNull` below,
  // and a missing value becomes an empty cell.
  const columns = [...customerPriceColumns(!query.customerId), ...described.slice(query.customerId ? 1 : 0)]
  await exportExcel(
    name,
    columns,
    rows.map((row) =>
      columns.map(({ key, type }) => (type === 'number' ? numberOrNull(row[key]) : row[key]) ?? ''),
    ),
  )
}
