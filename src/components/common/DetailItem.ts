import { h, type FunctionalComponent } from 'vue'

/** One field of a record in a `DetailList`; the slot is for more than text. */
const DetailItem: FunctionalComponent<{ label: string; value?: string | number | null }> = (
  { label, value },
  { slots },
) => h('div', [h('dt', label), h('dd', slots.default?.() ?? [value ?? '-'])])

DetailItem.props = ['label', 'value']

export default DetailItem
