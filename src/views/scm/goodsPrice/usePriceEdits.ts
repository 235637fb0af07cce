/*
 * Keeps typed prices in a map by cell, apart from the loaded rows, and derives the changes by
 * comparing the two. Saving runs through `carryOver`, which uses the callbacks given here to read
 * what is stored, bring the page up to it and name a cell in a question. After an answer the sent
 * prices are written into the rows, and typed ones that now agree with them are dropped.
 */
import { computed, shallowReactive, type ComputedRef, type Ref } from 'vue'
import type { GoodsPrice, GoodsPriceChange } from '@/api/scm/pricing'
import type { PriceLevelField } from '@/api/wms/material'
import { carryOver } from '@/composables/carryOver'
import type { NamedPriceLevel } from '@/composables/wms/usePriceLevels'
import { numberOrNull, round4 } from '@/utils/number'

export type FillMode = 'fixed' | 'retail' | 'cost'

export interface PriceEdits {
  priceOf: (row: GoodsPrice, field: PriceLevelField) => number | null
  setPrice: (row: GoodsPrice, field: PriceLevelField, price: number | null) => void
  isChanged: (row: GoodsPrice, field: PriceLevelField) => boolean
  /** The changed rows of the page, each with its changed cells only. */
  changes: ComputedRef<GoodsPriceChange[]>
  /** Sets one level in every row that has what the mode starts from. */
  fill: (field: PriceLevelField, mode: FillMode, value: number) => void
  /** Sends the changes, unless the user has to look first at what others have stored. What is typed meanwhile stays an edit. */
  save: <Answer>(send: (changes: GoodsPriceChange[]) => Promise<Answer>) => Promise<Answer | undefined>
  discard: () => void
}

/** The prices typed over a page of goods. The rows keep what was loaded. */
export function usePriceEdits(
  rows: Readonly<Ref<GoodsPrice[]>>,
  levels: Readonly<Ref<readonly Pick<NamedPriceLevel, 'field' | 'name'>[]>>,
  readRows: () => Promise<readonly GoodsPrice[]>,
): PriceEdits {
  // A missing key means that the cell is untouched, and null that its price was cleared, so the
  // two must not be mixed up.
  const typed = shallowReactive(new Map<string, number | null>())
  // Evaluated only when read, so it may stand before `edits`, which `isChanged` needs.
  const changes = computed(() => rows.value.flatMap(changeOf))
  const cells = () =>
    rows.value.flatMap((row) =>
      levels.value.map(({ field, name }) => ({ row, field, key: cellKey(row, field), name })),
    )
  let stored = new Map<number, GoodsPrice>()
  const edits = carryOver({
    async read() {
      stored = new Map((await readRows()).map((row) => [row.id, row]))
      // Only typed cells are compared; a price that others changed elsewhere needs no decision by
      // the user.
      const own = cells().filter(({ key }) => typed.has(key))
      const pricesOf = (priceIn: typeof priceOf) =>
        Object.fromEntries(own.map(({ row, field, key }) => [key, priceIn(row, field)]))
      // Gives each typed cell's price as loaded, as typed and as stored now. A row that is missing
      // from the new read falls back to its loaded price and so looks unchanged.
      return {
        before: pricesOf((row, field) => numberOrNull(row[field])),
        own: pricesOf(priceOf),
        now: pricesOf((row, field) => numberOrNull((stored.get(row.id) ?? row)[field])),
      }
    },
    follow(prices) {
      // Uses the rows of the latest `read`. A row that is not among them stays as it is, since
      // `Object.assign` ignores undefined.
      for (const row of rows.value) Object.assign(row, stored.get(row.id))
      for (const [key, price] of Object.entries(prices)) typed.set(key, price)
    },
    nameOf(key) {
      const cell = cells().find((each) => each.key === key)
      return cell && `${cell.row.code} ${cell.name}`
    },
  })

  return {
    priceOf,
    setPrice,
    isChanged,
    changes,
    fill,
    save: (send) =>
      edits.send(async () => {
        // Held on to because `changes` follows the typing during the request, and only what was
        // really sent may be marked as saved.
        const sent = changes.value
        const answer = await send(sent)
        markSaved(sent)
        return answer
      }),
    discard() {
      typed.clear()
      edits.settle()
    },
  }

  function priceOf(row: GoodsPrice, field: PriceLevelField): number | null {
    const price = typed.get(cellKey(row, field))
    return price === undefined ? numberOrNull(row[field]) : price
  }

  function setPrice(row: GoodsPrice, field: PriceLevelField, price: number | null): void {
    typed.set(cellKey(row, field), price)
  }

  function differs(row: GoodsPrice, field: PriceLevelField): boolean {
    return priceOf(row, field) !== numberOrNull(row[field])
  }

  /** What has gone out without an answer may be stored, and so the price of before is sent again. */
  function isChanged(row: GoodsPrice, field: PriceLevelField): boolean {
    return differs(row, field) || (edits.isOut.value && typed.has(cellKey(row, field)))
  }

  function changeOf(row: GoodsPrice): GoodsPriceChange[] {
    // Checks the levels on the page only, so each change has the row's id and just the cells that
    // need sending.
    const cells = levels.value.filter(({ field }) => isChanged(row, field))
    if (!cells.length) return []
    return [{ id: row.id, ...Object.fromEntries(cells.map(({ field }) => [field, priceOf(row, field)])) }]
  }

  function fill(field: PriceLevelField, mode: FillMode, value: number): void {
    for (const row of rows.value) {
      const base = mode === 'retail' ? priceOf(row, 'retailPrice') : numberOrNull(row.refCost)
      // For retail the value is the share itself, so 80 means 80 %. For cost it is a markup, so 15
      // means 115 %: 7.3333 becomes 8.4333.
      const percent = mode === 'retail' ? value : 100 + value
      if (mode === 'fixed') setPrice(row, field, value)
      // A refused price is no base for others.
      else if (base !== null && !Number.isNaN(base)) setPrice(row, field, round4((base * percent) / 100))
    }
  }

  // Moves the sent prices into the rows first and then compares. With 13 sent and 12.5 typed
  // meanwhile, the row gets 13 and 12.5 stays as an edit; an unchanged cell loses its entry in
  // `typed`.
  function markSaved(saved: readonly GoodsPriceChange[]): void {
    for (const row of rows.value) {
      Object.assign(
        row,
        saved.find(({ id }) => id === row.id),
      )
      for (const { field } of levels.value) if (!differs(row, field)) typed.delete(cellKey(row, field))
    }
  }
}

const cellKey = ({ id }: GoodsPrice, field: PriceLevelField) => `${id} ${field}`
