/*
 * Converts purchase contracts between the stored record, the form and the payload, and supplies
 * the defaults for a new one. toContractForm replaces missing texts by empty strings and figures
 * by numbers or null, as inputs need them. toContractPayload reverses this and sends empty texts
 * as null. isExpired and periodOf serve the display of a contract.
 */
import type { PurchaseContract, PurchaseContractPayload, PurchaseContractRow } from '@/api/scm/contract'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { generateRowKey, getItemRowKey } from '@/composables/useLineItems'
import { getTodayDate, isPastDay, zonedDate } from '@/utils/date'
import { dateSpan } from '@/utils/format'
import { numberOrNull } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

/**
 * A percentage; prefilled in new lines and used again on saving where the rate was cleared.
 */
const USUAL_TAX_RATE = 13

export interface ContractFormLine {
  key: string
  /**
   * Set for a line that is already stored; a new line is sent without one.
   */
  id?: number
  deliveryDate?: string | null
  materialId?: number
  materialLabel?: string
  unit?: string | null
  serialEnabled?: number
  price?: number | null
  taxRate?: number | null
  qtyLimit?: number | null
  remark?: string
}

export interface ContractForm extends Pick<
  PurchaseContractPayload,
  'name' | 'contractType' | 'signDate' | 'startDate' | 'endDate' | 'currency'
> {
  supplierId?: number
  /**
   * For display: it holds the code and the name together once a contract is loaded, and isn't
   * sent.
   */
  supplierName?: string
  sourceOrderId?: number | null
  wholeDiscount: number | null
  amountLimit?: number | null
  paymentDays?: number | null
  paymentTerms: string
  terms: string
  remark: string
  items: ContractFormLine[]
}

export const emptyLine = (): ContractFormLine => ({
  key: generateRowKey(),
  taxRate: USUAL_TAX_RATE,
  remark: '',
})

/**
 * The period covers one year with both ends included: a start on 10 March 2026 ends on 9 March
 * 2027. The form opens with one empty line.
 */
export const emptyContractForm = (): ContractForm => ({
  name: '',
  contractType: 'FRAMEWORK',
  signDate: getTodayDate(),
  startDate: getTodayDate(),
  endDate: zonedDate().add(1, 'year').subtract(1, 'day').format('YYYY-MM-DD'),
  currency: BASE_CURRENCY,
  wholeDiscount: 0,
  paymentTerms: '',
  terms: '',
  remark: '',
  items: [emptyLine()],
})

/**
 * The overrides have to follow the spread, which would otherwise bring back the raw values. A
 * stored tax rate of null stays null here, and becomes the usual rate only on saving.
 */
export const toContractForm = (contract: PurchaseContract): ContractForm => ({
  ...contract,
  supplierName: `${contract.supplierCode} ${contract.supplierName}`,
  currency: contract.currency || BASE_CURRENCY,
  amountLimit: numberOrNull(contract.amountLimit),
  paymentTerms: contract.paymentTerms ?? '',
  terms: contract.terms ?? '',
  remark: contract.remark ?? '',
  items: contract.items.map((line) => ({
    key: getItemRowKey(line),
    id: line.id,
    deliveryDate: line.deliveryDate,
    materialId: line.materialId,
    materialLabel: materialText(line),
    unit: line.unit,
    serialEnabled: line.serialEnabled,
    price: numberOrNull(line.price),
    taxRate: numberOrNull(line.taxRate),
    qtyLimit: numberOrNull(line.qtyLimit),
    remark: line.remark ?? '',
  })),
})

/**
 * Supplier, material and price must be filled in beforehand, as the assertions let undefined
 * through. Because fields are named one by one, row keys, labels and units stay behind. The ??
 * keeps a zero that was entered: a tax rate of 0 remains 0, and just an empty one becomes 13.
 */
export const toContractPayload = (form: ContractForm): PurchaseContractPayload => ({
  name: form.name,
  supplierId: form.supplierId!,
  contractType: form.contractType,
  signDate: form.signDate,
  startDate: form.startDate,
  endDate: form.endDate,
  currency: form.currency || BASE_CURRENCY,
  wholeDiscount: form.wholeDiscount ?? 0,
  terms: form.terms || null,
  paymentTerms: form.paymentTerms || null,
  remark: form.remark || null,
  amountLimit: form.amountLimit ?? null,
  paymentDays: form.paymentDays ?? null,
  items: form.items.map((line) => ({
    id: line.id,
    deliveryDate: line.deliveryDate || null,
    materialId: line.materialId!,
    price: line.price!,
    taxRate: line.taxRate ?? USUAL_TAX_RATE,
    qtyLimit: line.qtyLimit ?? null,
    remark: line.remark || null,
  })),
})

/**
 * A contract in another status doesn't count as expired, however long ago its end date was.
 */
export const isExpired = ({ status, endDate }: Pick<PurchaseContractRow, 'status' | 'endDate'>): boolean =>
  status === 'ACTIVE' && isPastDay(endDate)

export const periodOf = ({ startDate, endDate }: PurchaseContractRow): string => dateSpan(startDate, endDate)
