/*
 * Describes the material import sheet and one example row for it. The fixed columns come first,
 * then one number column from 0 upwards for each price level passed in, and the remark closes the
 * row. Titles are looked up when the function is called, not when the module loads. The keys of
 * the sample row have to match column keys.
 */
import type { NamedPriceLevel } from '@/composables/wms/usePriceLevels'
import type { ExcelColumn } from '@/utils/excel'
import { translate } from '@/utils/i18n'

/** The columns of the import template; each price level in use has one. */
export function importColumns(levels: readonly NamedPriceLevel[]): ExcelColumn[] {
  const text = (key: string) => translate(`wms.${key}`)
  return [
    { key: 'code', title: text('material.code'), required: true, identifies: true, width: 20 },
    { key: 'name', title: text('material.name'), required: true, width: 24 },
    { key: 'spec', title: text('inout.spec'), width: 20 },
    { key: 'unit', title: text('material.unit') },
    { key: 'category', title: text('inout.category'), dict: 'wms_material_category' },
    { key: 'brand', title: translate('pricing.goods.brand'), dict: 'wms_material_brand' },
    { key: 'batchEnabled', title: text('material.batchManaged'), type: 'bool' },
    { key: 'serialEnabled', title: text('material.serialManaged'), type: 'bool' },
    { key: 'iqcRequired', title: text('material.iqc'), type: 'bool' },
    { key: 'safetyStock', title: text('stock.safetyStock'), type: 'number', min: 0 },
    ...levels.map(({ field, name }) => ({ key: field, title: name, type: 'number' as const, min: 0 })),
    { key: 'remark', title: translate('common.field.remark'), width: 30 },
  ]
}

/**
 * Category, brand, the inspection flag, price levels and remark have no sample value. The two
 * yes/no columns get a translated word, not a boolean.
 */
export const importSample = () => ({
  code: 'M0001',
  name: translate('wms.material.sampleName'),
  spec: 'M3*8',
  unit: translate('wms.material.sampleUnit'),
  batchEnabled: translate('wms.material.sampleNo'),
  serialEnabled: translate('wms.material.sampleNo'),
  safetyStock: 100,
})
