import type {
  SalesContract,
  SalesContractLine,
  SalesContractOrder,
  SalesContractPayload,
  SalesContractRow,
} from '@/api/crm/contract'
import { changeCurrency } from '@/composables/fin/changeCurrency'
import { BASE_CURRENCY, formatForeignAmount, isForeignCurrency } from '@/composables/fin/useCurrencies'
import { generateRowKey, getItemRowKey } from '@/composables/useLineItems'
import { OrderStatus } from '@/enums'
import { getTodayDate, zonedDate } from '@/utils/date'
import { numberOrNull, round2, sumBy, toNumber } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'

export interface ContractLine extends Partial<Omit<SalesContractLine, 'price' | 'taxRate'>> {
  key: string
  price?: number | null
  taxRate?: number | null
}

export interface Installment {
  key: string
  planDate: string | null
  amount: number | null
  remark?: string | null
}

export interface ContractFields extends Partial<
  Omit<SalesContractRow, 'amount' | 'exchangeRate' | 'wholeDiscount'>
> {
  amount: number | null
  exchangeRate: number | null
  wholeDiscount: number | null
  /** What the stored lines come to, by which the form knows that they are as they were. */
  storedSum?: number
  items: ContractLine[]
  plans: Installment[]
}

/** Whether anything can still be ordered under it. */
export function hasRest(
  {
    items,
    orderId,
    contractType,
    amount,
  }: Pick<SalesContract, 'items' | 'orderId' | 'contractType' | 'amount'>,
  orders: SalesContractOrder[],
): boolean {
  if (!items?.length) return !orderId
  const limit = contractType === 'FRAMEWORK' ? toNumber(amount) : 0
  // What a closed order has left can be ordered anew.
  const placed = orders.filter(({ status }) => status !== OrderStatus.CLOSED)
  return (
    (!limit || sumBy(placed, 'totalAmount') < limit) &&
    items.some(({ remainingQty }) => remainingQty == null || toNumber(remainingQty) > 0)
  )
}

export const emptyContract = (): ContractFields => ({
  signDate: getTodayDate(),
  startDate: getTodayDate(),
  contractType: 'FIXED',
  currency: BASE_CURRENCY,
  exchangeRate: 1,
  amount: null,
  wholeDiscount: 0,
  items: [],
  plans: [],
})

/** The form shows prices before the whole discount, which the server would else take off again with every save. */
export function toContractFields(contract: SalesContract): ContractFields {
  const fields = fieldsOf(contract)
  return { ...fields, storedSum: fixedAmount(fields) }
}

const fieldsOf = (contract: SalesContract): ContractFields => ({
  ...contract,
  currency: contract.currency || BASE_CURRENCY,
  items: (contract.items ?? []).map((line) => ({
    ...line,
    key: getItemRowKey(line),
    price: Number(contract.orderId ? line.price : (line.origPrice ?? line.price)),
    qtyLimit: numberOrNull(line.qtyLimit),
    taxRate: Number(line.taxRate),
    amount: contract.orderId ? line.amount : undefined,
  })),
  plans: (contract.plans ?? []).map(({ planDate, amount, remark }) => ({
    key: generateRowKey(),
    planDate,
    amount: Number(amount),
    remark,
  })),
})

export function toContractPayload(form: ContractFields): SalesContractPayload {
  const isFixed = form.contractType === 'FIXED'
  return {
    name: form.name!,
    customerId: form.customerId!,
    opportunityId: form.opportunityId ?? null,
    quotationId: form.quotationId ?? null,
    signDate: form.signDate!,
    startDate: form.startDate || null,
    endDate: form.endDate || null,
    contractType: form.contractType!,
    currency: form.currency!,
    exchangeRate: isForeignCurrency(form.currency) ? form.exchangeRate! : 1,
    amount: contractAmount(form)!,
    wholeDiscount: isFixed ? toNumber(form.wholeDiscount) : 0,
    companyName: form.companyName,
    terms: form.terms,
    remark: form.remark || null,
    ownerId: form.ownerId ?? null,
    items: form.items.map(({ id, materialId, qtyLimit, price, taxRate, deliveryDate, remark }) => ({
      id,
      materialId: materialId!,
      qtyLimit: isFixed ? qtyLimit! : null,
      price: price!,
      taxRate: taxRate!,
      deliveryDate: deliveryDate || null,
      remark,
    })),
    plans: form.plans.map(({ planDate, amount, remark }) => ({
      planDate: planDate!,
      amount: amount!,
      remark: remark || null,
    })),
  }
}

export const lineAmount = ({ qtyLimit, price }: ContractLine): number => calcLineAmount(qtyLimit, price)

export const fixedAmount = ({ items, wholeDiscount }: ContractFields): number =>
  round2(sumBy(items, lineAmount) - toNumber(wholeDiscount))

/**
 * What the amount field shows, and so what is saved. Of fixed quantities it is never typed but follows the lines, also those
 * that a colleague has changed; a stored or prefilled one stands until the lines come to something else.
 */
export function contractAmount(form: ContractFields): number | null {
  if (form.contractType !== 'FIXED' || form.orderId || !form.items.length) return form.amount
  const sum = fixedAmount(form)
  return sum === form.storedSum ? form.amount : sum
}

export const isIncomplete = (line: ContractLine, { contractType }: ContractFields): boolean =>
  !line.materialId ||
  line.price == null ||
  line.taxRate == null ||
  (contractType === 'FIXED' && !(Number(line.qtyLimit) > 0))

export const planTotal = ({ plans }: ContractFields): number => sumBy(plans, 'amount')

/** Negative when the installments come to more than the contract. */
export const unplannedAmount = (form: ContractFields): number =>
  round2(toNumber(contractAmount(form)) - planTotal(form))

/** Converted amounts are rounded one by one, so the last installment of a contract that is planned whole takes the rest. */
export async function chooseCurrency(form: ContractFields, currency: string): Promise<void> {
  const isWhole = !unplannedAmount(form)
  const outcome = await changeCurrency(form, currency, form.signDate)
  const last = form.plans.findLast(({ amount }) => amount)
  if (outcome === 'converted' && isWhole && last)
    last.amount = round2(toNumber(last.amount) + unplannedAmount(form))
}

export function nextInstallment(form: ContractFields): Installment {
  const last = form.plans.at(-1)?.planDate
  const left = unplannedAmount(form)
  return {
    key: generateRowKey(),
    planDate: last ? zonedDate(last).add(1, 'month').format('YYYY-MM-DD') : (form.signDate ?? null),
    amount: left > 0 ? left : null,
  }
}

export const withCurrency = ({ currency }: { currency?: string | null }, amount?: number | null): string =>
  formatForeignAmount(currency || BASE_CURRENCY, amount ?? 0)

/** A foreign amount names its currency, so that a workbook's sum doesn't take it for yuan. */
export const exportedAmount = (contract: SalesContractRow, amount?: number | null): string | number =>
  isForeignCurrency(contract.currency) ? withCurrency(contract, amount) : (amount ?? 0)

export const termText = ({ startDate, endDate }: SalesContractRow, missing = '-'): string =>
  `${startDate || missing} ~ ${endDate || missing}`
