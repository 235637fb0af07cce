/*
 * Holds what the kit tables share: the reset of a list after a load, quantity columns and small
 * cell texts. The list setup changes the table it is given and ties its expanded and ticked rows
 * to the arrival of answers; the rest are plain builders without state.
 */
import { h, watch } from 'vue'
import type { KitMaterial } from '@/api/mes/kit'
import DictTag from '@/components/common/DictTag.vue'
import { numberColumn } from '@/components/table/moneyColumns'
import type { AnsweredTable, TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatQty } from '@/utils/wms/helpers'

export const PAGE_SIZE = 20

/** Nothing is left to release once somebody has ordered it. */
export const isSuggested = ({ suggestQty }: KitMaterial): boolean => Number(suggestQty) > 0

/** Each load begins with closed rows and no ticks; what the page reads again by itself leaves them. */
export function setUpKitList<Row extends object>(
  table: AnsweredTable<Row, unknown, object>,
  totalKey: string,
): void {
  // Assigned into the existing object, so the table's other pagination settings stay as they are.
  Object.assign(table.pagination, {
    showSizeChanger: false,
    showTotal: (n: number) => translate(totalKey, { n }),
  })
  watch(
    table.answer,
    () => {
      // This tells a load from a quiet re-read, and it must be asked at the moment the answer
      // changes. That is why the watcher is synchronous: run later, it could find loading already
      // switched off and leave old ticks on new rows.
      if (!table.loading.value) return
      table.expandedKeys.value = []
      table.selectedKeys.value = []
    },
    { flush: 'sync' },
  )
}

/**
 * The field is a plain string, so the compiler doesn't notice a name that the rows lack.
 */
export const qtyColumn = (titleKey: string, field: string): TableColumn =>
  numberColumn(translate(titleKey), field, 90)

export const demandColumns = (): TableColumn[] => [
  qtyColumn('mes.kit.required', 'requiredQty'),
  qtyColumn('mes.kit.issued', 'issuedQty'),
  qtyColumn('mes.kit.toIssue', 'toIssueQty'),
  qtyColumn('mes.mrp.onHand', 'onHandQty'),
]

/**
 * The class is set just for a quantity above zero, so a covered line isn't marked as short.
 */
export const shortageColumn = (): TableColumn =>
  numberColumn(translate('mes.kit.shortage'), 'shortageQty', 120, (qty: number) =>
    h('span', { class: { 'qty-negative': Number(qty) > 0 } }, formatQty(qty)),
  )

export const workOrderCell = (woNo: string, status: string) => [
  `${woNo} `,
  h(DictTag, { type: 'mes_wo_status', value: status }),
]

export const productText = (row: { productCode: string; productName: string }) =>
  `${row.productCode} ${row.productName}`
