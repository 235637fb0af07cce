/*
 * Carries a change in one cell of a trade document over to the fields that depend on it. A new
 * material or warehouse empties the line's slot, and a new material, partner, date or quantity can
 * lead to a price lookup. The handlers write straight into the lines of editor.form, and lookups
 * go through fillPrices, which passes over gifts.
 */
import { watch } from 'vue'
import type { SerialSource } from '@/api/wms/stock'
import type { MaterialSelectEvent } from '@/components/wms/MaterialSelect.vue'
import { useInputScope, whenTypingRests } from '@/composables/inputScope'
import { lookUpDefaultPrices, takeAwayTerms, takeBackTerms } from '@/composables/scm/defaultPrices'
import { useLineItems } from '@/composables/useLineItems'
import { fillIn } from '@/utils/fillIn'
import { round4 } from '@/utils/number'
import { TRADE_DOC_KINDS, type TradeDocKind } from '@/utils/scm/kinds'
import type { StockSlot } from '@/utils/scm/stockSlots'
import { noteTyped } from '@/utils/typedSince'
import { linesOfGift } from './giftLines'
import {
  newTradeLine,
  NO_SLOT,
  splitOf,
  tradeLineAmount,
  type TradeForm,
  type TradeFormLine as Line,
} from './tradeForm'

interface Editor {
  kind: TradeDocKind
  form: TradeForm
  lineWarehouse: boolean
}

/** Gifts have terms of their own. */
const isSold = ({ gift }: Line) => !gift

/** What follows when a cell of a trade document changes. `editor` is reactive. */
export function useTradeLines(editor: Editor) {
  const { orderKind } = TRADE_DOC_KINDS[editor.kind]
  const { addRow, total } = useLineItems(() => editor.form.items, { newRow: () => newTradeLine() })
  const inputs = useInputScope()
  const fillTypedPrice = whenTypingRests(inputs, (line: Line) => fillPrices([line]))
  // With lineWarehouse on, a line in 7 under a form in 3 gives 7, and a line without its own gives
  // 3. With it off, the form's 3 counts for both.
  const warehouseOf = (line: Line) => (editor.lineWarehouse && line.warehouseId) || editor.form.warehouseId

  // Both destructured values are partner ids, the new one and the old one. A change of date alone
  // leaves them equal, so takeBackTerms is skipped and only the lookup runs.
  watch([() => editor.form.partnerId, () => editor.form.bizDate], ([partnerId], [before]) => {
    const { items, orderId } = editor.form
    if (orderId) return
    if (partnerId !== before) for (const line of items.filter(isSold)) takeBackTerms(line, 'price')
    void fillPrices(items)
  })

  /** Keeps the prices and tax rates that nobody has typed at what the partner pays or asks. */
  function fillPrices(lines: readonly Line[]): Promise<void> {
    const { form } = editor
    const question = {
      kind: orderKind,
      partnerId: () => form.partnerId,
      date: () => form.bizDate,
      qty: (line: Line) => line.qty,
    }
    return inputs.fills(
      lookUpDefaultPrices(lines.filter(isSold), question, (line, found) => {
        if (found) fillIn(line, { price: found.price }, { priceSource: found.priceSource })
      }),
    )
  }

  return {
    addRow,
    fillPrices,
    warehouseOf,
    totalQty: total('qty', round4),
    totalAmount: total(tradeLineAmount),

    /** A gift can be taken from other slots, but not be left out. */
    isRemovable: (line: Line) => !line.gift || linesOfGift(editor.form.items, line).length > 1,

    serialSourceOf(line: Line): SerialSource {
      const { locationId, materialId, batchNo } = line
      return { warehouseId: warehouseOf(line), locationId, materialId, batchNo }
    },

    // The copy goes right below its line: one at index 2 is followed by its copy at 3.
    split(line: Line) {
      const { items } = editor.form
      items.splice(items.indexOf(line) + 1, 0, splitOf(line))
    },

    // Slot, batch and dates belong to the old material, so they are emptied even if the same one
    // is picked again. The new values must be on the line before fillPrices looks it up.
    setMaterial(line: Line, material: MaterialSelectEvent) {
      const { id, label, code, name, spec, unit, batchEnabled, serialEnabled } = material
      takeAwayTerms(line, 'price', material)
      Object.assign(line, NO_SLOT, {
        materialId: id,
        materialLabel: label,
        materialCode: code,
        materialName: name,
        spec,
        unit,
        batchEnabled,
        serialEnabled,
        batchNo: undefined,
        productionDate: undefined,
        expiryDate: undefined,
      })
      return fillPrices([line])
    },

    // Picking the same warehouse again must change nothing, or the line would lose its slot and
    // serial numbers.
    setWarehouse(line: Line, warehouseId: number | null) {
      if (warehouseId !== line.warehouseId) Object.assign(line, NO_SLOT, { warehouseId })
    },

    setSlot(line: Line, { locationId, batchNo, label, qty }: StockSlot) {
      Object.assign(line, { locationId, batchNo, slotLabel: label, available: qty, serialNos: undefined })
    },

    // Lines of an order item keep their price whatever the quantity; the others ask for a new one.
    setQty(line: Line, qty: unknown) {
      line.qty = qty as number | null
      if (!line.orderItemId) fillTypedPrice(line)
    },

    setPrice(line: Line, price: unknown) {
      Object.assign(line, { price, priceSource: null })
      noteTyped(line, 'price')
    },
  }
}
