// The columns that the lists of the warehouse have in common.
import { Tag, Tooltip } from 'antdv-next'
import { h, type VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatMoney, formatPrice, round4 } from '@/utils/number'
import { formatLocation, formatQty, getExpiryTag, getQtyClass, materialText } from '@/utils/wms/helpers'

export const COST_PERM = 'wms:stock:cost'

interface Named {
  materialCode?: string
  materialName?: string
  spec?: string | null
}

export const placeText = (row: { warehouseName: string; locationCode: string | null }, between = ' / ') =>
  row.warehouseName + between + formatLocation(row.locationCode)

/**
 * How a material cell is laid out: first is the main text and below the line under it. The keys
 * tell what the main text stands over.
 */
const MATERIAL_CELLS = {
  overCode: {
    first: ({ materialName }: Named) => materialName,
    below: ({ materialCode }: Named) => materialCode,
  },
  overCodeAndSpec: {
    first: ({ materialName }: Named) => materialName,
    // A missing half leaves no stray space: code M1 without a spec gives M1, and neither gives an
    // empty text.
    below: ({ materialCode, spec }: Named) => `${materialCode ?? ''} ${spec ?? ''}`.trim(),
  },
  overSpec: { first: materialText, below: ({ spec }: Named) => spec },
}

/** Exports have the name and the code in columns of their own. */
export function materialColumn(width: number, cell: keyof typeof MATERIAL_CELLS): TableColumn<Named> {
  const { first, below } = MATERIAL_CELLS[cell]
  return {
    title: translate('wms.common.material'),
    key: 'material',
    width,
    render: (_, row) => first(row),
    below,
    // The export reads name and code from the row itself, so it is the same for each layout, even
    // where the code is not in the lower line.
    exportValue: ({ materialName }) => materialName,
    belowTitle: translate('wms.material.code'),
    belowValue: ({ materialCode }) => materialCode,
  }
}

export const locationColumn = (width: number): TableColumn => ({
  title: translate('wms.common.location'),
  dataIndex: 'locationCode',
  width,
  render: formatLocation,
})

export const batchColumn = (width: number): TableColumn => ({
  title: translate('wms.common.batch'),
  dataIndex: 'batchNo',
  width,
  render: (batchNo: string | null) => batchNo || '-',
})

export const expiryColumn = (): TableColumn<{ expiryDate: string | null }> => ({
  title: translate('wms.common.expiryDate'),
  dataIndex: 'expiryDate',
  width: 120,
  render(date: string | null) {
    // With a tag the date stands in front of it; without one the plain date is shown, or a dash if
    // there is none.
    const tag = getExpiryTag(date)
    return tag ? [`${date} `, h(Tag, { color: tag.color }, () => tag.text)] : date || '-'
  },
  // The cell may be a list with a rendered tag in it, which is no use to an export.
  exportValue: ({ expiryDate }) => expiryDate,
})

export const signedQty = (qty: number) => h('span', { class: getQtyClass(qty) }, formatQty(qty))

/**
 * A list of a rendered quantity and a plain text, so it has to go where Vue accepts several
 * children.
 */
export const qtyWithUnit = (qty: number, { unit }: { unit?: string }) => [signedQty(qty), ` ${unit ?? ''}`]

/**
 * Fixes the text for a missing price and returns the formatter. Only null and undefined count as
 * missing; a price of 0 is shown as a price.
 */
export const priceOr = (empty: string) => (price?: number | null) =>
  price == null ? empty : formatPrice(price)

/**
 * Works like priceOr, but gives an amount as an element with the class that getQtyClass chooses
 * for it.
 */
export const moneyOr = (empty: string) => (amount?: number | null) =>
  amount == null ? empty : h('span', { class: getQtyClass(amount) }, formatMoney(amount))

/**
 * The content is a function because it becomes the tooltip's default slot, which Vue calls while
 * rendering.
 */
export const withTip = (title: string, content: () => VNodeChild) =>
  h(Tooltip, { title }, { default: content })

/**
 * The tabindex lets the keyboard reach the tag, so the tip does not depend on a mouse.
 */
export const estimateTag = (tip: string) =>
  withTip(tip, () =>
    h(Tag, { color: 'orange', variant: 'filled', tabindex: 0 }, () => translate('wms.history.estimated')),
  )

export const costPriceColumn = (
  title: string,
  empty: string,
): TableColumn<{ costPrice?: number | null; costEstimated?: number }> => ({
  title,
  dataIndex: 'costPrice',
  width: 130,
  align: 'right',
  // Unless costEstimated is exactly 1, the first entry is false, which Vue renders as nothing.
  render: (price: number | null, { costEstimated }) => [
    costEstimated === 1 && [estimateTag(translate('wms.history.estimatedTip')), ' '],
    priceOr(empty)(price),
  ],
  // The export keeps a number: neither the tag nor the text for a missing price gets into it, and
  // a missing cost is null.
  exportValue: ({ costPrice }) => (costPrice == null ? null : round4(costPrice)),
})
