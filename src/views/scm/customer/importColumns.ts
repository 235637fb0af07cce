/*
 * Describes the columns of the customer import, with their limits and dictionaries, and one sample
 * row whose keys match the column keys.
 */
import type { ExcelColumn } from '@/utils/excel'
import { translate } from '@/utils/i18n'

const text = (name: string) => translate(`scm.customer.${name}`)

/**
 * A function rather than a constant, so that the titles are translated at each call and not once
 * when the module loads.
 */
export const importColumns = (): ExcelColumn[] => [
  { key: 'code', title: text('code'), required: true, identifies: true, width: 16 },
  { key: 'name', title: text('name'), required: true, width: 30 },
  { key: 'level', title: text('customerLevel'), dict: 'scm_customer_level' },
  { key: 'region', title: text('region'), dict: 'scm_region' },
  { key: 'contact', title: text('contact') },
  { key: 'phone', title: text('phone'), width: 16 },
  { key: 'address', title: text('shipAddress'), width: 30 },
  { key: 'taxNo', title: text('taxNo'), width: 22 },
  { key: 'creditLimit', title: text('creditLimit'), type: 'number', min: 0 },
  { key: 'paymentDays', title: text('paymentDaysCol'), type: 'int', min: 0, max: 365 },
  { key: 'priceLevel', title: translate('pricing.level.priceLevelImport'), type: 'int', min: 0, max: 8 },
  { key: 'remark', title: translate('common.field.remark'), width: 30 },
]

/**
 * Fills both required columns, code and name; columns without a key here have no sample value.
 */
export const importSample = () => ({
  code: 'C0001',
  name: text('sampleName'),
  contact: text('sampleContact'),
  phone: '13800000000',
  paymentDays: 30,
})
