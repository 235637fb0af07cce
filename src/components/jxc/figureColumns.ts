/*
 * Makes table columns for figures and for a material's category and brand, plus a small tag to
 * stand beside a figure. The figure columns pass a translated title and the caller's format on to
 * the shared money column.
 */
import { h, type VNodeChild } from 'vue'
import LightTag from '@/components/common/LightTag'
import { markNegative, moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { jxcDictLabel, type JxcDicts } from '@/components/jxc/jxc'

/**
 * Must cope with null and undefined, since a cell's value is passed on unchecked.
 */
export type Format = (value: number | null | undefined) => string

/** Right-aligned; the title is a message key. */
export const figureColumn = <Row extends object>(
  title: string,
  field: string,
  format: Format,
  width = 130,
): TableColumn<Row> => moneyColumn(translate(title), field, width, (value) => format(value))

/** The same, red below zero. */
export const signedColumn = <Row extends object>(
  title: string,
  field: string,
  format: Format,
  width = 130,
): TableColumn<Row> =>
  moneyColumn(translate(title), field, width, (value) => markNegative(value, format(value)))

/**
 * Dictionaries may still be missing when the cells are drawn; the stored value then stands in for
 * its label.
 */
export const categoryAndBrand = <Row extends object>(dicts: JxcDicts): TableColumn<Row>[] => [
  {
    title: translate('jxc.field.category'),
    dataIndex: 'category',
    width: 130,
    render: (value) => jxcDictLabel(dicts.wms_material_category, value),
  },
  {
    title: translate('jxc.field.brand'),
    dataIndex: 'brand',
    width: 110,
    render: (value) => jxcDictLabel(dicts.wms_material_brand, value),
  },
]

/**
 * The leading space keeps the tag apart from the text before it.
 */
export const costTag = (text: string, tip: string): VNodeChild => [
  ' ',
  h(LightTag, { color: 'orange', title: tip }, () => text),
]
