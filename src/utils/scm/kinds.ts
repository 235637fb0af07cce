import { translate } from '@/utils/i18n'

/** The kinds stand as they are in paths, permissions and print template keys. */
export type OrderKind = 'purchase' | 'sales'
export type TradeDocKind = 'purchaseIn' | 'purchaseReturn' | 'salesOut' | 'salesReturn'

export interface OrderKindInfo {
  readonly label: string
  readonly partner: 'supplier' | 'customer'
  readonly partnerLabel: string
  readonly warehouseLabel: string
  /** The document that carries the order out, then its return. */
  readonly trades: readonly [TradeDocKind, TradeDocKind]
}

export interface TradeDocKindInfo {
  readonly label: string
  readonly orderKind: OrderKind
  /** The page that lists and opens them. */
  readonly page: string
  /** Its lines choose a slot and serial numbers from what is in stock; the others say where the goods are put. */
  readonly fromStock: boolean
  readonly returns: boolean
  /** A verb to stand inside a sentence. */
  readonly action: string
}

export const ORDER_KINDS: Readonly<Record<OrderKind, OrderKindInfo>> = {
  purchase: withTexts(
    { partner: 'supplier', trades: ['purchaseIn', 'purchaseReturn'] },
    {
      label: 'scm.kinds.purchase',
      partnerLabel: 'scm.kinds.supplier',
      warehouseLabel: 'scm.kinds.receiveWarehouse',
    },
  ),
  sales: withTexts(
    { partner: 'customer', trades: ['salesOut', 'salesReturn'] },
    {
      label: 'scm.kinds.sales',
      partnerLabel: 'scm.kinds.customer',
      warehouseLabel: 'scm.kinds.shipWarehouse',
    },
  ),
}

export const TRADE_DOC_KINDS: Readonly<Record<TradeDocKind, TradeDocKindInfo>> = {
  purchaseIn: withTexts(
    { orderKind: 'purchase', page: '/scm/purchase-in', fromStock: false, returns: false },
    { label: 'scm.kinds.purchaseIn', action: 'scm.kinds.actionIn' },
  ),
  purchaseReturn: withTexts(
    { orderKind: 'purchase', page: '/scm/purchase-return', fromStock: true, returns: true },
    { label: 'scm.kinds.purchaseReturn', action: 'scm.kinds.actionReturn' },
  ),
  salesOut: withTexts(
    { orderKind: 'sales', page: '/scm/sales-out', fromStock: true, returns: false },
    { label: 'scm.kinds.salesOut', action: 'scm.kinds.actionOut' },
  ),
  salesReturn: withTexts(
    { orderKind: 'sales', page: '/scm/sales-return', fromStock: false, returns: true },
    { label: 'scm.kinds.salesReturn', action: 'scm.kinds.actionReturn' },
  ),
}

/** The texts are looked up when they are read: this file may be loaded before the message tables. */
function withTexts<const Facts extends object, Name extends string>(
  facts: Facts,
  keys: Record<Name, string>,
) {
  for (const [name, key] of Object.entries<string>(keys)) {
    Object.defineProperty(facts, name, { enumerable: true, get: () => translate(key) })
  }
  return facts as Facts & Record<Name, string>
}
