import { h, type ButtonHTMLAttributes, type FunctionalComponent, type ReservedProps } from 'vue'
import './textButton.css'

type Props = { danger?: boolean } & ButtonHTMLAttributes & ReservedProps

/** A button that looks like a link: light enough for names and actions in every row of a list. */
const TextButton: FunctionalComponent<Props> = ({ danger }, { slots }) =>
  h('button', { type: 'button', class: ['text-button', danger && 'text-button-danger'] }, slots.default?.())

TextButton.props = { danger: Boolean }

export default TextButton
