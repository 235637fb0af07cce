import type { Inquiry, InquiryLine, InquiryQuote, InquiryQuoteLine } from '@/api/scm/inquiry'
import { sumBy } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'

type Quoted = Pick<Inquiry, 'items' | 'quotes'>

export type QuotingSupplier = Pick<InquiryQuote, 'supplierId' | 'supplierName' | 'supplierLevel'>

export interface ComparedLine extends InquiryLine {
  /** By supplier. */
  quotes: Map<number, InquiryQuote>
  /** The first of the cheapest. */
  lowest?: InquiryQuote
}

export interface Comparison {
  /** In the order in which they first quote. */
  suppliers: QuotingSupplier[]
  lines: ComparedLine[]
}

/** The chosen quote's id by the line's. */
export type Selections = Record<number, number>

/** The supplier that the user has chosen, by the line's id: a quote that is entered anew has another id. */
export type Choices = Record<number, number>

export function compareQuotes({ items, quotes }: Quoted): Comparison {
  const lines = new Map(
    items.map((item): [number, ComparedLine] => [item.id, { ...item, quotes: new Map() }]),
  )
  const suppliers = new Map<number, QuotingSupplier>()
  for (const quote of quotes) {
    suppliers.set(quote.supplierId, quote)
    const line = lines.get(quote.itemId)
    if (!line) continue
    line.quotes.set(quote.supplierId, quote)
    if (!line.lowest || Number(quote.price) < Number(line.lowest.price)) line.lowest = quote
  }
  return { suppliers: [...suppliers.values()], lines: [...lines.values()] }
}

export const isLowest = ({ lowest }: ComparedLine, { price }: InquiryQuote) =>
  Number(price) === Number(lowest?.price)

/** Where the user hasn't chosen, the awarded quote or else the lowest. */
export const selectedQuotes = (lines: ComparedLine[], choices: Choices = {}): Selections =>
  Object.fromEntries(
    lines.flatMap(({ id, selectedQuoteId, lowest, quotes }) => {
      const quoteId = quotes.get(choices[id]!)?.id ?? selectedQuoteId ?? lowest?.id
      return quoteId ? [[id, quoteId]] : []
    }),
  )

export interface Winner {
  name: string
  /** How many lines it gets. */
  n: number
  amount: number
}

export function winnersOf({ lines, suppliers }: Comparison, selections: Selections): Winner[] {
  return suppliers.flatMap(({ supplierId, supplierName: name }) => {
    const won = lines.flatMap((line) => {
      const quote = line.quotes.get(supplierId)
      return quote && quote.id === selections[line.id] ? calcLineAmount(line.qty, quote.price) : []
    })
    return won.length ? { name, n: won.length, amount: sumBy(won, (amount) => amount) } : []
  })
}

/** A line of the quote dialog; without a price the supplier doesn't quote it. */
export interface QuoteFormLine extends Pick<InquiryLine, 'materialCode' | 'materialName' | 'qty' | 'unit'> {
  key: string
  itemId: number
  price: number | null
  taxRate: number | null
  leadDays: number | null
  remark: string
}

export const quoteFormLines = ({ items, quotes }: Quoted, supplierId: number | null): QuoteFormLine[] =>
  items.map(({ id, materialCode, materialName, qty, unit }) => {
    const quote = quotes.find((each) => each.itemId === id && each.supplierId === supplierId)
    return {
      key: String(id),
      itemId: id,
      materialCode,
      materialName,
      qty,
      unit,
      price: quote ? Number(quote.price) : null,
      taxRate: Number(quote?.taxRate ?? 13),
      leadDays: quote?.leadDays ?? null,
      remark: quote?.remark ?? '',
    }
  })

export const pricedLines = (lines: QuoteFormLine[]): InquiryQuoteLine[] =>
  lines.flatMap(({ itemId, price, taxRate, leadDays, remark }) =>
    price == null
      ? []
      : { itemId, price, taxRate: taxRate ?? 0, leadDays: leadDays ?? null, remark: remark || null },
  )
