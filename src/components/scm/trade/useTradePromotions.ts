/*
 * Asks what promotions would give for the sold lines of a form, and keeps the answer as a preview
 * for the discount and line offers, and as gift lines in the form's items. A watcher on the
 * question and the warehouse starts ask after a pause, and ask hands over to placeGifts. Both
 * check isCurrent after awaiting, so an outdated answer isn't written.
 */
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { previewPromotions, type PromotionPreview, type PromotionPreviewRequest } from '@/api/scm/promotion'
import { useInputScope } from '@/composables/inputScope'
import { newest } from '@/utils/newest'
import { toNumber } from '@/utils/number'
import { noteShown } from '@/utils/stored'
import { allocateGift, isCovered, linesOfGift, mergeGifts } from './giftLines'
import type { TradeForm, TradeFormLine } from './tradeForm'

const TYPING_PAUSE = 500

/** What promotions will do to a direct delivery; their gifts are kept as lines of the form. */
export function useTradePromotions(form: () => TradeForm, applies: () => boolean) {
  const inputs = useInputScope()
  const preview = shallowRef<PromotionPreview & { byLine: Map<string, PromotionPreview['lines'][number]> }>()
  const gifts = computed(() => mergeGifts(preview.value?.gifts ?? []))
  const soldLines = () => form().items.filter(({ gift }) => !gift)
  /** A line at 0 stays out this time. */
  const pricedLines = () => soldLines().filter(({ qty }) => qty !== 0)
  const begin = newest()

  const question = () => ({
    customerId: form().partnerId,
    orderDate: form().bizDate,
    items: pricedLines().map(({ materialId, qty, price }) => ({ materialId, qty, price })),
  })

  async function ask(isCurrent: () => boolean) {
    const asked = question()
    // The answer is matched by position, so the keys are taken together with the question. With
    // quantities 5, 0 and 2 on lines a, b and c, the keys are a and c, and the second answer is
    // c's.
    const keys = pricedLines().map(({ key }) => key)
    const isWhole =
      asked.customerId &&
      asked.orderDate &&
      asked.items.length &&
      asked.items.every(({ materialId, qty, price }) => materialId && toNumber(qty) > 0 && price != null)
    // An incomplete question isn't sent and a failed one gives null; both empty the preview and
    // leave the gift lines alone.
    const answer = isWhole && (await previewPromotions(asked as PromotionPreviewRequest).catch(() => null))
    if (!isCurrent()) return
    preview.value = answer
      ? { ...answer, byLine: new Map(answer.lines.map((line, index) => [keys[index]!, line])) }
      : undefined
    if (answer) await placeGifts(isCurrent)
  }

  async function placeGifts(isCurrent: () => boolean) {
    const { items, warehouseId } = form()
    const kept = gifts.value.filter((gift) => isCovered(items, gift))
    for (const gift of kept) {
      for (const line of linesOfGift(items, gift)) line.promotionName = gift.promotionName
    }
    const added = await Promise.all(
      gifts.value.filter((gift) => !kept.includes(gift)).map((gift) => allocateGift(gift, warehouseId)),
    )
    if (!isCurrent()) return
    const stays = (line: TradeFormLine) =>
      !line.gift || kept.some((gift) => gift.materialId === line.materialId)
    // The items are read again here, as sold lines may have been added while allocateGift was
    // awaited.
    form().items = [...form().items.filter(stays), ...added.flat()]
  }

  // The question leaves gifts out, so placing them in the form doesn't set off another one.
  watch(
    [() => (applies() ? JSON.stringify(question()) : ''), () => form().warehouseId],
    ([asked, warehouseId], [askedBefore, warehouseBefore], onCleanup) => {
      // Gifts are taken from the stock of their warehouse.
      if (askedBefore && (!asked || warehouseId !== warehouseBefore)) form().items = soldLines()
      if (!asked) {
        preview.value = undefined
        return
      }
      const isCurrent = begin()
      // A delivery without its gifts would be refused.
      const end = inputs.holdUp()
      // Changes at 0 and 300 ms lead to one question, at 800 ms.
      const timer = setTimeout(() => ask(isCurrent).finally(end), TYPING_PAUSE)
      // Vue runs this before the next callback and when the watcher stops. Calling end() is needed
      // here because a cleared timer never reaches finally, and the hold would stay.
      onCleanup(() => {
        begin()
        clearTimeout(timer)
        end()
      })
    },
  )

  /** A delivery is also refused when a promotion has changed since, or couldn't be asked for. */
  async function renew() {
    if (applies()) await inputs.fills(ask(begin()))
    return false
  }
  onScopeDispose(noteShown({ renew }))

  return {
    discount: computed(() => toNumber(preview.value?.discountAmount)),
    /** The line's promotion price, if it gets one. */
    offerFor({ key }: TradeFormLine) {
      const offer = preview.value?.byLine.get(key)
      return offer?.origPrice == null ? undefined : offer
    },
    expectedQty: ({ materialId, giftQty }: TradeFormLine) =>
      gifts.value.find((gift) => gift.materialId === materialId)?.qty ?? giftQty,
  }
}
