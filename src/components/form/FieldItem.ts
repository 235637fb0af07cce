import { FormItem } from 'antdv-next'
import { h, type FunctionalComponent } from 'vue'
import { isInCell } from '@/components/table/cellFields'
import { LineFormItem } from '@/components/table/LineFormItem'

const LIGHT_ATTRIBUTES = new Set(['name', 'rules', 'class', 'style'])

/** The kit's form item, which is too heavy for the lines of a document. */
const FieldItem: FunctionalComponent = (_, { attrs, slots }) => {
  const isLight =
    attrs.name != null && Object.keys(attrs).every((name) => LIGHT_ATTRIBUTES.has(name)) && isInCell()
  return h((isLight ? LineFormItem : FormItem) as typeof FormItem, attrs, slots)
}

FieldItem.inheritAttrs = false

export default FieldItem as unknown as typeof FormItem
