import { computed, shallowRef, type Ref } from 'vue'
import { listActivePurchaseContracts, type ActivePurchaseContract } from '@/api/scm/contract'
import { listSupplierPricesBySupplier, type SupplierPrice } from '@/api/scm/partner'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { round4, toNumber } from '@/utils/number'
import { tierPrice } from '@/utils/scm/lines'
import { baseQty, toLinePrice, toOrderLine, type LineFields, type OrderFields } from './orderFields'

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
  const contracts = shallowRef<ActivePurchaseContract[]>([])
  const chosen = computed(() => contracts.value.find(({ id }) => id === form.value.contractId))
  let newestLoad = 0
  let newestChoice = 0

  return { contracts, clear, load, agreementOf, contractItemOf, agreedPrice, selectContract }

  function clear(): void {
    newestLoad += 1
    newestChoice += 1
    prices.value = []
    contracts.value = []
  }

  /** False when another supplier has been asked for meanwhile. A stored order keeps its contract on offer. */
  async function load(
    order: Pick<OrderFields, 'id' | 'partnerId' | 'orderDate' | 'contractId'> & {
      contractNo?: string | null
    },
  ): Promise<boolean> {
    clear()
    const [ticket, supplierId] = [newestLoad, order.partnerId!]
    const [agreed, inForce] = await Promise.all([
      listSupplierPricesBySupplier(supplierId),
      listActivePurchaseContracts({
        supplierId,
        date: order.orderDate || undefined,
        excludeOrderId: order.id,
      }),
    ])
    if (ticket !== newestLoad) return false
    prices.value = agreed ?? []
    contracts.value = inForce ?? []
    const { contractId: id, contractNo } = order
    if (id && !contracts.value.some((contract) => contract.id === id)) {
      const name = translate('scm.orderForm.expired')
      const expired = {
        id,
        contractNo: contractNo ?? '',
        name,
        endDate: '',
        currency: form.value.currency,
        items: [],
      }
      contracts.value = [...contracts.value, expired]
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

  /** The contract's price, else that of the tier which the quantity reaches, in the line's unit; null without either. */
  function agreedPrice(line: LineFields): number | null {
    const item = contractItemOf(line)
    if (item) return round4(item.price * line.unitRatio)
    const agreement = agreementOf(line)
    return agreement ? toLinePrice(form.value, line, tierPrice(agreement, baseQty(line))) : null
  }

  function selectContract(id: number | null): void {
    const ticket = ++newestChoice
    if (!id || !form.value.items.length) return applyContract(id)
    modal.confirm({
      title: translate('scm.signing.replaceTitle'),
      content: translate('scm.signing.replaceContent'),
      onOk: () => void (ticket === newestChoice && applyContract(id)),
    })
  }

  function applyContract(id: number | null): void {
    const order = form.value
    order.contractId = id
    if (!chosen.value) {
      for (const line of order.items) line.contractItemId = null
      return
    }
    // The rate's field follows the currency, and asks for a rate where none is on file.
    order.currency = chosen.value.currency || BASE_CURRENCY
    order.items = chosen.value.items.flatMap(({ id: contractItemId, qtyLimit, orderedQty, ...item }) => {
      const qty = qtyLimit == null ? null : round4(qtyLimit - toNumber(orderedQty))
      return qty === null || qty > 0 ? toOrderLine({ ...item, contractItemId, qty, priceAuto: true }) : []
    })
  }
}
