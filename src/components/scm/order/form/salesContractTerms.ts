import type { ActiveSalesContract } from '@/api/crm/contract'
import { BASE_CURRENCY, isForeignCurrency } from '@/composables/fin/useCurrencies'
import { ContractType } from '@/enums'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { calledOffLine, type OrderFields } from './orderFields'

/** Writes what a sales contract has left, with its prices and currency, into an order. */
export function takeSalesContract(order: OrderFields, contract: ActiveSalesContract): void {
  const isFramework = contract.contractType === ContractType.FRAMEWORK
  const items = contract.items.filter(({ remainingQty }) => isFramework || toNumber(remainingQty) > 0)
  if (!items.length) return void message.warning(translate('crm.salesContract.exhausted'))
  const currency = contract.currency || BASE_CURRENCY
  // Without a rate of the contract's own, the rate's field looks one up or asks for it.
  const rate = toNumber(contract.exchangeRate) || (currency === order.currency ? order.exchangeRate : null)
  Object.assign(order, {
    salesContractId: contract.id,
    salesContractNo: contract.contractNo,
    currency,
    exchangeRate: isForeignCurrency(currency) ? rate : null,
    rebateAmount: null,
    wholeDiscount: null,
    items: items.map(({ id: salesContractItemId, ...item }) =>
      calledOffLine(order, {
        ...item,
        salesContractItemId,
        qty: isFramework ? null : item.remainingQty,
        agreed: item.qtyLimit ? { qty: item.qtyLimit, amount: item.amount } : undefined,
      }),
    ),
  } satisfies Partial<OrderFields>)
}
