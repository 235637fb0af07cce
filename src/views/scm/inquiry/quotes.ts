import type { Inquiry, InquiryLine, InquiryQuote, InquiryQuoteLine } from '@/api/scm/inquiry'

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

export const defaultSelections = (lines: ComparedLine[]): Selections =>
  Object.fromEntries(
    lines.flatMap(({ id, selectedQuoteId, lowest }) => {
      const quoteId = selectedQuoteId ?? lowest?.id
      return quoteId ? [[id, quoteId]] : []
    }),
  )

/** A line of the quote dialog; without a price the supplier doesn't quote it. */
export interface QuoteFormLine extends Pick<InquiryLine, 'materialCode' | 'materialName' | 'qty' | 'unit'> {
  key: string
  itemId: number
  price: number | null
  taxRate: number | null
  leadDays: number | null
  remark: string
}

export const quoteFormLines = (lines: ComparedLine[], supplierId: number | null): QuoteFormLine[] =>
  lines.map(({ id, materialCode, materialName, qty, unit, quotes }) => {
    const quote = supplierId ? quotes.get(supplierId) : undefined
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
