import { computed, shallowRef, watch, type Ref } from 'vue'
import { listPriceControlsOf, type PriceLimits } from '@/api/scm/priceControl'
import { previewPromotions, type PromotionPreview } from '@/api/scm/promotion'
import { PriceControlMode } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, sumBy, toNumber } from '@/utils/number'
import { hasAgreedPrices } from '@/utils/scm/agreedPrices'
import type { OrderKind } from '@/utils/scm/kinds'
import { baseQty, lineAmount, rateOf, yuanPrice, type LineFields, type OrderFields } from './orderFields'

/** Prices have four decimals: what differs by less than half of the last one is the same. */
export const PRICE_TOLERANCE = 0.00005

/** In the order's currency. */
export interface HeldPreview extends PromotionPreview {
  /** By the key of the form's line, since lines come and go while the next preview is awaited. */
  byLine: Map<string, PromotionPreview['lines'][number]>
}

/** What the server will say to the prices: the limits that they must keep, and the promotions that they get. */
export function usePriceChecks(kind: OrderKind, form: Ref<OrderFields>, isOpen: () => boolean) {
  const limits = shallowRef(new Map<number, PriceLimits>())
  const preview = shallowRef<HeldPreview>()
  const isPromoted = () =>
    isOpen() && kind === 'sales' && !form.value.salesContractId && !hasAgreedPrices(form.value)
  /** Before the discount on the whole order. */
  const netTotal = computed(() => {
    const { items, rebateAmount } = form.value
    const rebateInYuan = toNumber(rebateAmount)
    const rebate = rebateInYuan && round2(rebateInYuan / (rateOf(form.value) ?? Number.NaN))
    return round2(sumBy(items, lineAmount) - toNumber(preview.value?.discountAmount) - rebate)
  })

  watchRested(
    300,
    () => isOpen() && form.value.items.flatMap(({ materialId }) => materialId || []),
    loadLimits,
  )
  watchRested(500, () => isPromoted() && previewQuestion(), loadPreview)
  watch(isPromoted, () => (preview.value = undefined))

  return { preview, netTotal, checkPriceControl }

  async function loadLimits(materialIds: number[], isCurrent: () => boolean): Promise<void> {
    if (!materialIds.length) return
    const found = await listPriceControlsOf(materialIds).catch(() => null)
    if (isCurrent()) limits.value = new Map(found?.map((limit) => [limit.materialId, limit]))
  }

  /** Promotions and rebates are reckoned in the base currency. */
  function previewQuestion() {
    const { partnerId, orderDate, rebateAmount, items } = form.value
    return {
      customerId: partnerId!,
      orderDate,
      rebateAmount: rebateAmount || null,
      items: items.map((line) => ({
        materialId: line.materialId!,
        qty: baseQty(line),
        // Without a price it stays null, since JSON knows no NaN.
        price: yuanPrice(form.value, line),
      })),
    }
  }

  async function loadPreview(asked: ReturnType<typeof previewQuestion>, isCurrent: () => boolean) {
    const { customerId, orderDate, items } = asked
    const isWhole =
      items.length && items.every(({ materialId, qty, price }) => materialId && qty > 0 && price != null)
    const keys = form.value.items.map(({ key }) => key)
    const rate = rateOf(form.value) ?? Number.NaN
    const answer =
      customerId && orderDate && isWhole ? await previewPromotions(asked).catch(() => null) : null
    if (!isCurrent()) return
    preview.value = answer
      ? {
          ...answer,
          discountAmount: round2(answer.discountAmount / rate),
          byLine: new Map(
            answer.lines.map((line, index) => [keys[index]!, { ...line, price: line.price / rate }]),
          ),
        }
      : undefined
  }

  /** The warning under a line's price; the server decides whether it can be saved. */
  function checkPriceControl(line: LineFields): string | undefined {
    const limit = limits.value.get(line.materialId!)
    if (!limit) return undefined
    const price = yuanPrice(form.value, line)
    const { minSalePrice: least, maxPurchasePrice: most } = limit
    const suffix = limit.controlMode === PriceControlMode.BLOCK ? translate('scm.orderForm.cannotSave') : ''
    if (kind === 'sales' && least != null && price < least - PRICE_TOLERANCE) {
      return translate('scm.orderForm.belowMinSale', { price: Number(least) }) + suffix
    }
    if (kind === 'purchase' && most != null && price > Number(most) + PRICE_TOLERANCE) {
      return translate('scm.orderForm.aboveMaxPurchase', { price: Number(most) }) + suffix
    }
    return undefined
  }
}

/** Asks once the question has stayed the same for a while; false is no question. */
function watchRested<Question>(
  pause: number,
  question: () => Question | false,
  ask: (question: Question, isCurrent: () => boolean) => unknown,
): void {
  watch(
    () => JSON.stringify(question()),
    (text, _, onCleanup) => {
      if (text === 'false') return
      let isCurrent = true
      const timer = setTimeout(() => ask(JSON.parse(text), () => isCurrent), pause)
      onCleanup(() => {
        isCurrent = false
        clearTimeout(timer)
      })
    },
  )
}
