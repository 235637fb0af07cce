const BETWEEN =
  'active|customer|enabled|leaf|new|open|project|purchase|sales|selected|statement|timesheet|unapproved'
const COUNTED =
  'account|bill|claim|colleague|component|customer|day|deal|deduction|draft|doc|document|employee|error|file|filter|follow-up|hour|image|invoice|item|label|line|location|log|lot|material|member|message|minute|module|month|notice|number|order|payment|point|price|quotation|receipt|record|refund|requisition|resource|result|row|rule|screen|session|shot|sku|step|subgroup|substitute|supplier|template|token|user|value|voucher|warning|week'

const ONE_OF_MANY = new RegExp(
  `(^|[^\\w.,:/-])1 ((?:(?:${BETWEEN}) )*)(people|processes|(?:entr|inquir|dictionar|cavit)ies|(?:${COUNTED})s)\\b`,
  'gi',
)

/** English texts name what they count in the plural. Where the number turns out to be one, "1 days" becomes "1 day". */
export function singular(text: string): string {
  if (!text.includes('1 ')) return text
  return text.replace(ONE_OF_MANY, (_, before: string, between: string, counted: string) => {
    return `${before}1 ${between}${one(counted)}`
  })
}

function one(counted: string): string {
  if (counted === 'people') return 'person'
  if (counted === 'processes') return 'process'
  return counted.endsWith('ies') ? `${counted.slice(0, -3)}y` : counted.slice(0, -1)
}
