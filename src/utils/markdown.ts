import createSanitizer from 'dompurify'
import { marked } from 'marked'

/** Only what shapes text: nothing that fetches, takes input or could wear the styles and names of our own screens. */
const TAGS = [
  'p br hr h1 h2 h3 h4 h5 h6 blockquote pre div details summary',
  'a span b strong i em u s del ins mark small sub sup code kbd abbr',
  'ul ol li dl dt dd table caption thead tbody tfoot tr th td',
].flatMap((names) => names.split(' '))
const ATTRIBUTES = ['href', 'title', 'align', 'colspan', 'rowspan', 'start', 'open']

createSanitizer.addHook('afterSanitizeAttributes', (element) => {
  if (element.tagName !== 'A') return
  element.setAttribute('target', '_blank')
  element.setAttribute('rel', 'noopener noreferrer')
})

/** Safe HTML for Markdown from the server. */
export function markdown(text: string | null | undefined): string {
  if (!text) return ''
  const html = marked.parse(text, { async: false, gfm: true, breaks: true })
  return createSanitizer.sanitize(html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
}
