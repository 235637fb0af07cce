import { h, type ButtonHTMLAttributes, type FunctionalComponent, type ReservedProps } from 'vue'
import './textButton.css'

/** With an address it is a link, which another tab can open, too. */
type Props = { danger?: boolean; href?: string } & ButtonHTMLAttributes & ReservedProps

/** A button that looks like a link: light enough for names and actions in every row of a list. */
const TextButton: FunctionalComponent<Props> = ({ danger, href }, { slots }) =>
  h(
    href ? 'a' : 'button',
    {
      // A link that can be dragged away can't be selected.
      ...(href ? { href, draggable: false } : { type: 'button' }),
      class: ['text-button', danger && 'text-button-danger'],
      onClick: sortOutClick,
    },
    slots.default?.(),
  )

TextButton.props = { danger: Boolean, href: String }

export default TextButton

/** Keeps from the page's own listener what only selects the text or is meant for another tab. */
function sortOutClick(event: MouseEvent): void {
  const element = event.currentTarget as HTMLElement
  const isForTab = element.localName === 'a' && (event.ctrlKey || event.metaKey || event.shiftKey)
  const { isCollapsed = true, anchorNode = null, focusNode = null } = getSelection() ?? {}
  const selects =
    event.detail > 0 && !isCollapsed && [anchorNode, focusNode].some((node) => element.contains(node))
  if (!isForTab) event.preventDefault()
  if (isForTab || selects) event.stopImmediatePropagation()
}
