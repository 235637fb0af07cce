/*
 * Defines the columns of two supplier evaluation tables, one for computed key figures and one for
 * recorded scores. Both begin with the same supplier column and are built anew at each call, so
 * their titles are translated at that time.
 */
import type { SupplierEval, SupplierKpi } from '@/api/scm/partner'
import { moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatYuan } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

/**
 * The parameter asks for nothing but a supplierCode, which lets the column fit both row types.
 */
const supplierColumn = () => ({
  title: translate('scm.eval.supplier'),
  dataIndex: 'supplierName',
  width: 190,
  below: ({ supplierCode }: { supplierCode: string }) => supplierCode,
})

export const kpiColumns = (): TableColumn<SupplierKpi>[] => [
  supplierColumn(),
  { title: translate('scm.eval.level'), dataIndex: 'level', width: 90, dict: 'scm_supplier_level' },
  { title: translate('scm.eval.orderCount'), dataIndex: 'orderCount', width: 90, align: 'right' },
  moneyColumn(translate('scm.eval.purchaseAmount'), 'purchaseAmount', 140, formatYuan),
  {
    title: translate('scm.eval.onTimeRate'),
    key: 'onTime',
    width: 145,
    // Without a rate the result is false and no line counts are given. The check is against null,
    // so a rate of 0 still shows them, such as 0 of 10 lines.
    below: ({ onTimeRate, onTimeLines: done, inLines: total }) =>
      onTimeRate != null && translate('scm.eval.lines', { done, total }),
  },
  { title: translate('scm.eval.iqcPassRate'), key: 'inspection', width: 140 },
  {
    title: translate('scm.eval.returnRate'),
    key: 'returns',
    width: 140,
    // Sets the returned quantity against the received one, both formatted as quantities.
    below: ({ returnQty, inQty }) =>
      translate('scm.eval.returnOfIn', { ret: formatQty(returnQty), qty: formatQty(inQty) }),
  },
  { title: translate('scm.eval.last'), key: 'last', width: 130, below: ({ lastPeriod }) => lastPeriod },
]

export const recordColumns = (): TableColumn<SupplierEval>[] => [
  supplierColumn(),
  { title: translate('scm.eval.period'), dataIndex: 'period', width: 100 },
  {
    title: translate('scm.eval.scores'),
    key: 'scores',
    width: 290,
    // Number strips trailing zeros from scores that come as text, so '90.00' reads 90, and turns
    // null into 0. The order of the array must match the names it is unpacked into.
    render(_, { qualityScore, deliveryScore, priceScore, serviceScore }) {
      const [q, d, p, s] = [qualityScore, deliveryScore, priceScore, serviceScore].map(Number)
      return translate('scm.eval.scoresText', { q, d, p, s })
    },
  },
  { title: translate('scm.eval.total'), key: 'total', dataIndex: 'totalScore', width: 110, align: 'right' },
  { title: translate('scm.eval.level'), dataIndex: 'grade', width: 90, dict: 'scm_supplier_level' },
  { title: translate('scm.eval.comment'), dataIndex: 'remark', width: 140, ellipsis: true },
  { title: translate('scm.eval.evaluator'), dataIndex: 'createByName', width: 90 },
  { title: translate('scm.eval.evalTime'), dataIndex: 'createTime', width: 115 },
]
