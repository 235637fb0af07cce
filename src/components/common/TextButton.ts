import { h, type FunctionalComponent } from 'vue'
import './textButton.css'

/** A button that looks like a link: light enough for names and actions in every row of a list. */
const TextButton: FunctionalComponent<{ danger?: boolean }> = ({ danger }, { slots }) =>
  h('button', { type: 'button', class: ['text-button', danger && 'text-button-danger'] }, slots.default?.())

TextButton.props = { danger: Boolean }

export default TextButton
