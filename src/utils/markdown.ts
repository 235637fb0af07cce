import createSanitizer from 'dompurify'
import { marked } from 'marked'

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
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['img', 'style', 'form', 'input', 'iframe'],
    FORBID_ATTR: ['style'],
  })
}
