const BETWEEN =
  'active|assigned|complete|customer|enabled|input|leaf|new|open|project|purchase|sales|selected|serial|statement|timesheet|unapproved|valid'
const COUNTED =
  'account|bill|claim|colleague|component|customer|day|deal|deduction|draft|doc|document|employee|error|file|filter|follow-up|hour|image|invoice|item|label|line|location|log|lot|material|member|message|minute|module|month|notice|number|op|order|payment|period|point|price|purchase|quotation|rate|receipt|record|refund|requisition|resource|result|row|rule|screen|session|shot|sku|step|subgroup|substitute|supplier|template|time|token|user|value|voucher|warning|week'

const COUNTED_THINGS = new RegExp(
  `\\{\\w+\\} ((?:(?:${BETWEEN}) )*(?:people|processes|(?:entr|inquir|dictionar|cavit)ies|(?:${COUNTED})s))\\b`,
  'gi',
)

/**
 * English texts name what they count in the plural. Where the number turns out to be one, "1 days" becomes "1 day".
 * Only what the text itself counts changes, never what people wrote.
 */
export function singular(message: string, text: string): string {
  return [...text.matchAll(COUNTED_THINGS)].reduce(
    (result, [, things]) =>
      result.replace(
        new RegExp(`(^|[^\\w.,:/-])1 ${things}\\b`, 'g'),
        (_, before: string) => `${before}1 ${one(things!)}`,
      ),
    message,
  )
}

function one(things: string): string {
  if (things.endsWith('people')) return things.replace(/people$/, 'person')
  if (things.endsWith('processes')) return things.slice(0, -2)
  return things.endsWith('ies') ? `${things.slice(0, -3)}y` : things.slice(0, -1)
}
