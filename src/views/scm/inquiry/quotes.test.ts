import { expect, it } from 'vitest'
import type { InquiryLine, InquiryQuote } from '@/api/scm/inquiry'
import { compareQuotes, defaultSelections, isLowest, pricedLines, quoteFormLines } from './quotes'

const items = [{ id: 1 }, { id: 2, selectedQuoteId: 14 }, { id: 3 }] as InquiryLine[]
const quotes = [
  { id: 11, itemId: 1, supplierId: 8, price: 5 },
  { id: 12, itemId: 1, supplierId: 7, price: '5.00' },
  { id: 13, itemId: 2, supplierId: 7, price: 0 },
  { id: 14, itemId: 2, supplierId: 8, price: 3 },
] as InquiryQuote[]
const { suppliers, lines } = compareQuotes({ items, quotes })

it('marks every lowest quote, and chooses the awarded one or else the first of them', () => {
  expect(suppliers.map(({ supplierId }) => supplierId)).toEqual([8, 7])
  expect(quotes.map((quote) => isLowest(lines[quote.itemId - 1]!, quote))).toEqual([true, true, true, false])
  expect(defaultSelections(lines)).toEqual({ 1: 11, 2: 14 })
})

it('takes a price of 0 for a quote and an empty one for none', () => {
  const entered = quoteFormLines(lines, 7)
  entered[1]!.taxRate = null
  expect(pricedLines(entered)).toMatchObject([
    { itemId: 1, price: 5, taxRate: 13 },
    { itemId: 2, price: 0, taxRate: 0 },
  ])
  expect(pricedLines(quoteFormLines(lines, null))).toEqual([])
})
