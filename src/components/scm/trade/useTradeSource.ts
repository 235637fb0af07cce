import { ref, shallowRef, type Ref } from 'vue'
import { getOrder, listOrders, type Order } from '@/api/scm/order'
import { getTradeDoc, listTradeDocs, type TradeDoc } from '@/api/scm/trade'
import { moneyWithSymbol } from '@/composables/fin/useCurrencies'
import { OrderSource } from '@/enums'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { fillIn, fillOver, isFree } from '@/utils/fillIn'
import { translate } from '@/utils/i18n'
import { newest } from '@/utils/newest'
import { formatYuan } from '@/utils/number'
import { ORDER_KINDS, TRADE_DOC_KINDS, type TradeDocKind } from '@/utils/scm/kinds'
import { showOpenLines } from '@/utils/scm/lines'
import { isOpenOrder } from '@/utils/scm/orderStatus'
import { linesFromOrder, mayReplenish, NO_SLOT, type TradeForm, type TradeFormLine } from './tradeForm'

export interface SourceOption {
  id: number
  label: string
}

/** What a form is opened for: an order, or the receipt or delivery that a return takes its lines from. */
export type TradeSource = Pick<TradeForm, 'orderId' | 'sourceDocId'>

/** The order that a trade document carries out, found by itself or, for a return, by its receipt or delivery. */
export function useTradeSource(kind: TradeDocKind, form: Ref<TradeForm>, blankLines: () => TradeFormLine[]) {
  const { orderKind, returns } = TRADE_DOC_KINDS[kind]
  const [sourceKind] = ORDER_KINDS[orderKind].trades
  const order = shallowRef<Order>()
  const label = ref<string>()
  /** The form was opened for one order. */
  const isFixed = ref(false)
  /** A chosen source is on its way; the lines are still those of before. */
  const isLoading = ref(false)
  const byDocument = () => returns && !isFixed.value
  const begin = newest()
  /** The lines as they were before the user did anything to them. */
  let givenLines: string | undefined
  const areLinesTyped = () => givenLines !== undefined && JSON.stringify(form.value.items) !== givenLines

  function withGivenLines<Values extends { items: TradeFormLine[] }>(values: Values): Values {
    givenLines = JSON.stringify(values.items)
    return values
  }

  /** What a new form begins with, unless the order has no lines for it. */
  async function start(
    { orderId, sourceDocId }: TradeSource,
    rulesKnown: Promise<void>,
  ): Promise<Partial<TradeForm> | undefined> {
    const isNewest = begin()
    isLoading.value = false
    isFixed.value = Boolean(orderId)
    order.value = label.value = undefined
    const [{ loaded, doc }] = await Promise.all([load(orderId, sourceDocId), rulesKnown])
    if (!isNewest()) return undefined
    if (!loaded) return withGivenLines({ items: blankLines() })
    const values = valuesOf(loaded, doc)
    if (!values.items.length) return undefined
    order.value = loaded
    label.value = doc ? documentLabel(doc) : orderLabel(loaded)
    return withGivenLines(values)
  }

  async function load(orderId?: number | null, sourceDocId?: number | null) {
    const doc = sourceDocId ? await getTradeDoc(sourceKind, sourceDocId) : undefined
    const id = doc?.orderId ?? orderId
    return { doc, loaded: id ? await getOrder(orderKind, id) : undefined }
  }

  async function find(text: string): Promise<SourceOption[]> {
    // The partner of the order that is chosen now says nothing about the next one.
    const partnerId = isFree(form.value, 'partnerId') ? undefined : form.value.partnerId!
    const query = { partnerId, current: 1 }
    if (byDocument()) {
      const { records } = await listTradeDocs(sourceKind, { ...query, docNo: text || undefined, size: 50 })
      return records.map((doc) => ({ id: doc.id, label: documentLabel(doc) }))
    }
    const { records } = await listOrders(orderKind, { ...query, orderNo: text || undefined, size: 100 })
    return records
      .filter((row) => isOpenOrder(row) && row.source !== OrderSource.DIRECT)
      .map((row) => ({ id: row.id, label: orderLabel(row) }))
  }

  async function choose(id: number | null): Promise<void> {
    const current = form.value[byDocument() ? 'sourceDocId' : 'orderId'] ?? null
    if (id === current && !isLoading.value) return
    const question = { title: translate('scm.trade.replaceLines'), okType: 'danger' } as const
    if (areLinesTyped() && !(await confirmed(question))) return
    const isNewest = begin()
    isLoading.value = Boolean(id)
    if (!id) return clear()
    try {
      const { loaded, doc } = await (byDocument() ? load(null, id) : load(id))
      if (isNewest()) apply(loaded!, doc)
    } finally {
      if (isNewest()) isLoading.value = false
    }
  }

  /** What was entered stays; the lines tell what is left for them now. Answers whether that is as it was. */
  async function renewOpenLines(): Promise<boolean> {
    const { orderId, items, replenish } = form.value
    if (!orderId) return true
    order.value = await getOrder(orderKind, orderId)
    const isClosedSince = replenish && !mayReplenish(order.value)
    if (isClosedSince) form.value.replenish = false
    const now = linesFromOrder(kind, order.value)
    // What goes back has the price that it came or went for.
    const fields = returns ? (['limit', 'ordered'] as const) : (['limit', 'ordered', 'price'] as const)
    return showOpenLines(items, now, fields) && !isClosedSince
  }

  function apply(loaded: Order, doc?: TradeDoc) {
    const { warehouseId, partnerId, partnerLabel, ...values } = valuesOf(loaded, doc)
    order.value = loaded
    label.value = doc ? documentLabel(doc) : orderLabel(loaded)
    const replenish = form.value.replenish && mayReplenish(loaded)
    if (form.value.partnerId !== partnerId) fillOver(form.value, { partnerId, partnerLabel })
    fillIn(form.value, { warehouseId })
    // The receipt's shelves are those of its own warehouse.
    if (form.value.warehouseId !== warehouseId) for (const line of values.items) Object.assign(line, NO_SLOT)
    Object.assign(form.value, withGivenLines(values), { replenish })
  }

  function clear() {
    order.value = label.value = undefined
    const cleared = { orderId: null, sourceDocId: null, replenish: false, wholeDiscount: null }
    Object.assign(form.value, cleared, withGivenLines({ items: blankLines() }))
    fillIn(form.value, { partnerId: undefined, warehouseId: undefined })
  }

  function valuesOf(loaded: Order, doc?: TradeDoc) {
    const items = linesFromOrder(kind, loaded, doc)
    if (!items.length)
      message.warning(translate('scm.trade.noItems', { action: TRADE_DOC_KINDS[kind].action }))
    return {
      orderId: loaded.id,
      sourceDocId: doc?.id,
      partnerId: loaded.partnerId,
      partnerLabel: `${loaded.partnerCode} ${loaded.partnerName}`,
      // Null would count as cleared by the user.
      warehouseId: doc?.warehouseId ?? loaded.warehouseId ?? undefined,
      items,
    }
  }

  return { order, label, isFixed, isLoading, sourceKind, byDocument, start, find, choose, renewOpenLines }
}

const spaced = (...texts: string[]) => texts.join('\u3000')

const orderLabel = ({ orderNo, partnerName, currency, totalAmount }: Omit<Order, 'items'>) =>
  spaced(orderNo, partnerName, moneyWithSymbol(totalAmount, currency))

const documentLabel = ({ docNo, partnerName, bizDate, totalAmount }: Omit<TradeDoc, 'items'>) =>
  spaced(docNo, partnerName, bizDate, formatYuan(totalAmount))
