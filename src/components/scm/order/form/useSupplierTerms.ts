import { computed, shallowRef, type Ref } from 'vue'
import { listActivePurchaseContracts, type ActivePurchaseContract } from '@/api/scm/contract'
import { listSupplierPricesBySupplier, type SupplierPrice } from '@/api/scm/partner'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { newest } from '@/utils/newest'
import { round4, toNumber } from '@/utils/number'
import { copyOf } from '@/utils/sameContent'
import { tierPrice } from '@/utils/scm/lines'
import { formatQty } from '@/utils/wms/helpers'
import {
  baseQty,
  calledOffLine,
  leaveContract,
  toLinePrice,
  type LineFields,
  type OrderFields,
} from './orderFields'

type Subject = Partial<Pick<OrderFields, 'id' | 'partnerId' | 'orderDate'>>

/** Of an expired contract only the number is known. */
type OfferedContract = ActivePurchaseContract & { isExpired?: boolean }

export type SupplierTerms = ReturnType<typeof useSupplierTerms>

/** What has been agreed with the supplier of a purchase order: prices, and the contracts in force. */
export function useSupplierTerms(form: Ref<OrderFields>) {
  const prices = shallowRef<SupplierPrice[]>([])
  const agreements = computed(() => {
    const { orderDate: date } = form.value
    const valid = prices.value.filter(
      ({ validFrom, validTo }) => !date || ((validFrom || '') <= date && date <= (validTo || '9')),
    )
    return new Map(valid.map((price) => [price.materialId, price]))
  })
  const contracts = shallowRef<OfferedContract[]>([])
  const chosen = computed(() => contracts.value.find(({ id }) => id === form.value.contractId))
  /** What the order had by its expired contract when that was left, to go back to. */
  let byExpired: Partial<OrderFields> = {}
  /** Asks again for what couldn't be read. */
  const retry = shallowRef<() => Promise<boolean>>()
  const beginLoad = newest()
  const beginChoice = newest()

  return {
    contracts,
    retry,
    clear,
    ask,
    load,
    agreementOf,
    contractItemOf,
    agreedPrice,
    selectContract,
    renewContractRest,
  }

  function clear(): void {
    beginLoad()
    beginChoice()
    prices.value = []
    contracts.value = []
    retry.value = undefined
  }

  /** An order's row says enough to ask for the terms along with the order itself. */
  function ask({ id, partnerId, orderDate }: Subject) {
    if (!partnerId) return undefined
    const answers = Promise.all([
      listSupplierPricesBySupplier(partnerId),
      listActivePurchaseContracts({
        supplierId: partnerId,
        date: orderDate || undefined,
        excludeOrderId: id,
      }),
    ])
    answers.catch(() => undefined)
    return { subject: [id, partnerId, orderDate].join(), answers }
  }

  /** False when another supplier has been asked for meanwhile. A stored order keeps its contract on offer. */
  async function load(
    order: Subject & Pick<OrderFields, 'contractId'> & { contractNo?: string | null },
    asked?: ReturnType<typeof ask>,
  ): Promise<boolean> {
    clear()
    const isNewest = beginLoad()
    const subject = [order.id, order.partnerId, order.orderDate].join()
    const { answers } = asked?.subject === subject ? asked : ask(order)!
    answers.catch(() => {
      if (isNewest()) retry.value = () => load(order)
    })
    const [agreed, inForce] = await answers
    if (!isNewest()) return false
    prices.value = agreed ?? []
    contracts.value = inForce ?? []
    const { contractId: id, contractNo } = order
    if (id && !contracts.value.some((contract) => contract.id === id)) {
      const name = translate('scm.orderForm.expired')
      const expired = { id, contractNo: contractNo ?? '', name, endDate: '', currency: '', items: [] }
      contracts.value = [...contracts.value, { ...expired, isExpired: true }]
    }
    return true
  }

  /** In force on the order's date. */
  function agreementOf({ materialId }: LineFields): SupplierPrice | undefined {
    return materialId ? agreements.value.get(materialId) : undefined
  }

  function contractItemOf(line: LineFields) {
    const items = chosen.value?.items.filter(({ materialId }) => materialId === line.materialId) ?? []
    return items.find(({ id }) => id === line.contractItemId) ?? (items.length === 1 ? items[0] : undefined)
  }

  /** The contract's price, else that of the tier which the quantity reaches, in the line's unit; null without either or a rate. */
  function agreedPrice(line: LineFields): number | null {
    const item = contractItemOf(line)
    if (item) return round4(item.price * line.unitRatio)
    const agreement = agreementOf(line)
    return agreement ? toLinePrice(form.value, line, tierPrice(agreement, baseQty(line))) : null
  }

  function selectContract(id: number | null): void {
    const isNewest = beginChoice()
    const order = form.value
    if (chosen.value?.isExpired) {
      const { contractId, currency, exchangeRate, wholeDiscount, items } = order
      byExpired = copyOf({ contractId, currency, exchangeRate, wholeDiscount, items })
    }
    const contract = contracts.value.find((each) => each.id === id)
    if (!contract) return leaveContract(order)
    if (!contract.isExpired && !linesLeft(form.value, contract).length)
      return void message.warning(translate('scm.signing.exhausted', { no: contract.contractNo }))
    // The rate's field follows the currency, and asks for a rate where none is on file.
    const take = () => void Object.assign(order, contract.isExpired ? byExpired : termsOf(contract))
    if (!order.items.length) return take()
    modal.confirm({
      title: translate('scm.signing.replaceTitle'),
      content: translate('scm.signing.replaceContent'),
      onOk: () => void (isNewest() && take()),
    })
  }

  function termsOf(contract: ActivePurchaseContract): Partial<OrderFields> {
    const currency = contract.currency || BASE_CURRENCY
    const wholeDiscount = currency === form.value.currency ? form.value.wholeDiscount : null
    return { contractId: contract.id, currency, wholeDiscount, items: linesLeft(form.value, contract) }
  }

  /** Others may have ordered from the same contract. Answers what it has left now of those materials where that has changed. */
  async function renewContractRest(): Promise<string[]> {
    const { id, partnerId, orderDate, items } = form.value
    const known = chosen.value
    if (!partnerId || !known || known.isExpired) return []
    const inForce = await listActivePurchaseContracts({
      supplierId: partnerId,
      date: orderDate || undefined,
      excludeOrderId: id,
    })
    // Whether it still holds is for the server to tell.
    const now = inForce?.find((contract) => contract.id === known.id)
    if (!now || chosen.value !== known) return []
    const ordered = new Set(items.map((line) => contractItemOf(line)?.id))
    const changed = now.items.filter((item) => {
      const before = known.items.find((each) => each.id === item.id)
      return before && ordered.has(item.id) && restOf(before) !== restOf(item)
    })
    contracts.value = contracts.value.map((contract) => (contract === known ? now : contract))
    return changed.map((item) => `${item.materialCode} ${item.materialName} ${formatQty(restOf(item))}`)
  }
}

/** What can still be ordered from a contract. */
const linesLeft = (order: OrderFields, { items }: ActivePurchaseContract) =>
  items.flatMap(({ id: contractItemId, qtyLimit, orderedQty, ...item }) => {
    const qty = restOf({ qtyLimit, orderedQty })
    return qty === null || qty > 0 ? calledOffLine(order, { ...item, contractItemId, qty }) : []
  })

/** Null without a limit. */
const restOf = ({
  qtyLimit,
  orderedQty,
}: Pick<ActivePurchaseContract['items'][number], 'qtyLimit' | 'orderedQty'>) =>
  qtyLimit == null ? null : round4(qtyLimit - toNumber(orderedQty))
