type Formatter = (items: unknown) => unknown

/**
 * The chart library takes what a tooltip's formatter returns as HTML. Here it is text, wherever in the option the
 * tooltip stands: "\n" begins a line, and only the library's own coloured `marker` stays markup.
 */
export function withTextTooltips<Part>(part: Part, isTooltip = false): Part {
  if (Array.isArray(part)) return part.map((each) => withTextTooltips(each, isTooltip)) as Part
  if (!part || Object.getPrototypeOf(part) !== Object.prototype) return part
  const members = Object.entries(part).map(([name, member]) => [
    name,
    isTooltip && name === 'formatter' ? asText(member) : withTextTooltips(member, name === 'tooltip'),
  ])
  return Object.fromEntries(members) as Part
}

function asText(formatter: unknown) {
  // The library escapes what it fills into a template, but not the template.
  if (typeof formatter === 'string') return toHtml(formatter)
  if (typeof formatter !== 'function') return formatter
  return (items: { marker?: unknown } | { marker?: unknown }[]) => {
    let html = toHtml(String((formatter as Formatter)(items) ?? ''))
    for (const { marker } of [items].flat()) {
      if (marker && typeof marker === 'string') html = html.replaceAll(toHtml(marker), () => marker)
    }
    return html
  }
}

function toHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br>')
}
