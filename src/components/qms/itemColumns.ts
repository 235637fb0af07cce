/*
 * Builds the two columns that describe an inspection item, its name and its specification, with
 * the width left to the table.
 */
import { h } from 'vue'
import LightTag from '@/components/common/LightTag'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatSpec, type Spec } from '@/utils/qms/measurement'

export const itemNameColumn = <Item extends { critical: number }>(width: number): TableColumn<Item> => ({
  title: translate('mes.inspection.item'),
  dataIndex: 'name',
  width,
  // Only exactly 1 adds the red tag; the cell is then a list of name, space and tag.
  render: (name: string, { critical }) =>
    critical === 1
      ? [name, ' ', h(LightTag, { color: 'red' }, () => translate('mes.inspection.critical'))]
      : name,
})

export const specColumn = <Item extends Spec>(width: number): TableColumn<Item> => ({
  title: translate('mes.inspection.spec'),
  key: 'spec',
  width,
  render: (_, item) => formatSpec(item),
})
