import { h, type ButtonHTMLAttributes, type FunctionalComponent, type ReservedProps } from 'vue'
import './textButton.css'

type Props = {
  danger?: boolean
  /**
   * What names a record can be selected and copied: with its address it is a link, which another tab can open, too; with an
   * empty one it opens here only.
   */
  href?: string
} & ButtonHTMLAttributes &
  ReservedProps

/** A button that looks like a link: light enough for names and actions in every row of a list. */
const TextButton: FunctionalComponent<Props> = ({ danger, href }, { slots }) =>
  h(
    href ? 'a' : href === '' ? 'span' : 'button',
    {
      ...(href
        ? { href, draggable: false }
        : href === ''
          ? { role: 'button', tabindex: 0, onKeydown: pressByKey }
          : { type: 'button' }),
      class: ['text-button', danger && 'text-button-danger'],
      onClick: sortOutClick,
    },
    slots.default?.(),
  )

TextButton.props = { danger: Boolean, href: String }

export default TextButton

function pressByKey(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== ' ') return
  event.preventDefault()
  ;(event.currentTarget as HTMLElement).click()
}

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
