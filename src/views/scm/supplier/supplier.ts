/*
 * Builds the payload for saving a supplier and describes the spreadsheet for importing suppliers,
 * including a sample row. The sample and the columns are joined by the column keys, so a renamed
 * key has to change in both.
 */
import type { SupplierPayload } from '@/api/scm/partner'
import type { ExcelColumn } from '@/utils/excel'
import { translate } from '@/utils/i18n'

export type SupplierFields = Partial<SupplierPayload>

/**
 * This list decides what is sent: toSupplierPayload copies these fields and nothing else, so a new
 * field of the form must be added here too.
 */
const FIELDS = [
  'code',
  'name',
  'level',
  'contact',
  'phone',
  'email',
  'address',
  'taxNo',
  'bankName',
  'bankAccount',
  'paymentDays',
  'remark',
] as const

/** What was emptied goes as null; what was never filled is left out. */
export const toSupplierPayload = (form: SupplierFields) =>
  Object.fromEntries(
    FIELDS.map((field) => [field, form[field] === '' ? null : form[field]]),
  ) as unknown as SupplierPayload

/**
 * A function rather than a constant, so the titles are translated at each call and follow the
 * current language. Rows are identified by their code.
 */
export const importColumns = (): ExcelColumn[] => [
  { key: 'code', title: translate('scm.supplier.code'), required: true, identifies: true },
  { key: 'name', title: translate('scm.supplier.name'), required: true, width: 30 },
  { key: 'level', title: translate('scm.supplier.level'), dict: 'scm_supplier_level' },
  { key: 'contact', title: translate('scm.supplier.contact') },
  { key: 'phone', title: translate('scm.supplier.phone') },
  { key: 'email', title: translate('common.field.email'), width: 24 },
  { key: 'address', title: translate('scm.supplier.address'), width: 36 },
  { key: 'taxNo', title: translate('scm.supplier.taxNo'), width: 22 },
  { key: 'bankName', title: translate('scm.supplier.bankName'), width: 24 },
  { key: 'bankAccount', title: translate('scm.supplier.bankAccount'), width: 24 },
  { key: 'paymentDays', title: translate('scm.supplier.paymentDaysCol'), type: 'int', min: 0, max: 365 },
  { key: 'remark', title: translate('common.field.remark'), width: 30 },
]

/**
 * Both required columns, code and name, are filled; the optional ones without an example are
 * simply left out.
 */
export const importSample = () => ({
  code: 'S0001',
  name: translate('scm.supplier.sampleName'),
  contact: translate('scm.supplier.sampleContact'),
  phone: '13900000000',
  paymentDays: 30,
})
