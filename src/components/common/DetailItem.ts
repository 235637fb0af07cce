import { h, type FunctionalComponent, type HTMLAttributes, type ReservedProps } from 'vue'

type Props = { label: string; value?: string | number | null } & HTMLAttributes & ReservedProps

/** One field of a record in a `DetailList`, with a dash where it is blank; the slot is for more than text. */
const DetailItem: FunctionalComponent<Props> = ({ label, value }, { slots }) =>
  h('div', [h('dt', label), h('dd', slots.default?.() ?? [String(value ?? '').trim() || '-'])])

DetailItem.props = ['label', 'value']

export default DetailItem
