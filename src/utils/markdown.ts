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

const SYNTAX = { gfm: true, breaks: true }

const safe = (html: string): string =>
  createSanitizer.sanitize(html, {
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: ATTRIBUTES,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })

/** Safe HTML for Markdown from the server. */
export const markdown = (text: string | null | undefined): string =>
  text ? safe(marked.parse(text, { ...SYNTAX, async: false })) : ''

export interface MarkdownBlock {
  source: string
  html: string
}

/** Paragraph by paragraph; a text that has grown since `before` costs only what is new. */
export function markdownBlocks(text: string, before: readonly MarkdownBlock[] = []): MarkdownBlock[] {
  const tokens = marked.lexer(text, SYNTAX)
  // Tags may reach over several blocks, and so do the addresses that links refer to.
  if (tokens.some(({ type }) => type === 'html' || type === 'def')) {
    return [{ source: text, html: markdown(text) }]
  }
  return tokens
    .filter(({ type }) => type !== 'space')
    .map((token, at) =>
      before[at]?.source === token.raw
        ? before[at]
        : { source: token.raw, html: safe(marked.parser([token], SYNTAX)) },
    )
}
