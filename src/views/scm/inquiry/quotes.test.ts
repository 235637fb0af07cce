/*
 * Checks how quotes are compared per line, how one of them gets chosen, and which dialog lines
 * count as quoted. One fixture of lines and quotes feeds the comparison that the tests of marking,
 * choosing and winning share; shorter quote lists are compared afresh to show the effect of a
 * replaced or missing quote.
 */
import { expect, it } from 'vitest'
import type { InquiryLine, InquiryQuote } from '@/api/scm/inquiry'
import { compareQuotes, isLowest, pricedLines, quoteFormLines, selectedQuotes, winnersOf } from './quotes'

const items = [{ id: 1, qty: 2 }, { id: 2, qty: 3, selectedQuoteId: 14 }, { id: 3 }] as InquiryLine[]
const quotes = [
  { id: 11, itemId: 1, supplierId: 8, supplierName: '东方', price: 5 },
  { id: 12, itemId: 1, supplierId: 7, price: '5.00' },
  { id: 13, itemId: 2, supplierId: 7, price: 0 },
  { id: 14, itemId: 2, supplierId: 8, supplierName: '东方', price: 3 },
] as InquiryQuote[]
const comparison = compareQuotes({ items, quotes })
const { suppliers, lines } = comparison

it('marks every lowest quote, and chooses the awarded one or else the first of them', () => {
  expect(suppliers.map(({ supplierId }) => supplierId)).toEqual([8, 7])
  // Ids 1 and 2 sit at indexes 0 and 1, hence the subtraction. Prices compare as numbers, so
  // '5.00' ties with 5.
  expect(quotes.map((quote) => isLowest(lines[quote.itemId - 1]!, quote))).toEqual([true, true, true, false])
  expect(selectedQuotes(lines)).toEqual({ 1: 11, 2: 14 })
})

it('keeps the chosen supplier when its quote is entered anew, and proposes again when that is gone', () => {
  const quotedAnew = compareQuotes({ items, quotes: [...quotes.slice(0, 1), { ...quotes[1]!, id: 19 }] })
  expect(selectedQuotes(lines, { 1: 7 })).toEqual({ 1: 12, 2: 14 })
  expect(selectedQuotes(quotedAnew.lines, { 1: 7 })).toMatchObject({ 1: 19 })
  expect(selectedQuotes(compareQuotes({ items, quotes: quotes.slice(0, 1) }).lines, { 1: 7 })).toMatchObject({
    1: 11,
  })
  // Supplier 8 wins both lines: 2 × 5 + 3 × 3 = 19.
  expect(winnersOf(comparison, { 1: 11, 2: 14 })).toEqual([{ name: '东方', n: 2, amount: 19 }])
})

it('takes a price of 0 for a quote and an empty one for none', () => {
  const entered = quoteFormLines({ items, quotes }, 7)
  entered[1]!.taxRate = null
  expect(pricedLines(entered)).toMatchObject([
    { itemId: 1, price: 5, taxRate: 13 },
    { itemId: 2, price: 0, taxRate: 0 },
  ])
  expect(pricedLines(quoteFormLines({ items, quotes }, null))).toEqual([])
})
