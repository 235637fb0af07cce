/*
 * Turns invoices read from a spreadsheet or from XML files into registered ones and, where the
 * case is clear, matches them to a bill. A first pass checks every row and finds its partner,
 * collecting errors by row number. A second pass registers, skipping those already known. The XML
 * reader only extracts values; whatever it can't find is caught by the first pass if it is
 * essential.
 */
import type { InvoiceImportResult } from '../../../src/api/fin/invoice.ts'
import { Refusal } from '../../answers.ts'
import { isDate } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { customers, suppliers } from '../scm/partners.ts'
import {
  isRegistered,
  matchBills,
  openForInvoicing,
  registerInvoice,
  uninvoiced,
  type InvoiceInput,
} from './invoiceBook.ts'

export interface ReadInvoice {
  rowNum: number
  data: Partial<InvoiceInput>
}

/** Registers all of them, or none when one has an error. */
export function importInvoices(
  call: Call<unknown>,
  source: 'XML' | 'EXCEL',
  rows: ReadInvoice[],
): InvoiceImportResult {
  const { db, say, query } = call
  const kind = query.kind === 'INPUT' ? 'INPUT' : 'OUTPUT'
  const result: InvoiceImportResult = { total: rows.length, imported: 0, skipped: 0, matched: 0, errors: [] }
  if (source === 'XML' && rows.length > 200)
    throw new Refusal('一次最多导入 200 个文件', 'At most 200 files at a time')

  // The partner is the other side of the deal: the supplier who sold on an input invoice, the
  // customer who bought on an output one.
  const partners: { id: number; name: string; taxNo?: string | null }[] =
    kind === 'INPUT' ? db(suppliers).rows : db(customers).rows
  const inputs = rows.map(({ rowNum, data }) => {
    const [taxNo, name] =
      kind === 'INPUT' ? [data.sellerTaxNo, data.sellerName] : [data.buyerTaxNo, data.buyerName]
    // The tax number is tried on all partners before the name. An absent number is skipped, or it
    // would match a partner that has none either.
    const partner =
      partners.find((each) => taxNo && each.taxNo === taxNo) ?? partners.find((each) => each.name === name)
    if (!data.invoiceNo || !isDate(data.invoiceDate) || !data.amount || !Number.isFinite(data.taxAmount)) {
      result.errors.push({
        rowNum,
        message: say('无法识别发票号码、日期或金额', 'The number, date or amount cannot be read'),
      })
    } else if (!partner) {
      const named = name || taxNo || ''
      result.errors.push({ rowNum, message: say(`找不到往来单位 ${named}`, `Unknown partner ${named}`) })
    }
    // The invoice type is a default that the data may replace, but kind, source and partner are
    // set last. The cast holds because a row without a partner has added an error, and the
    // function then returns before using it.
    return { invoiceType: 'E_SPECIAL', ...data, kind, source, partnerId: partner?.id } as InvoiceInput
  })
  // Nothing has been written up to here, which is what makes the import all or none.
  if (result.errors.length) return result

  for (const input of inputs) {
    // Checked inside the loop, after earlier rows are registered, so an invoice that appears twice
    // in one upload is skipped the second time.
    if (isRegistered(db, input)) {
      result.skipped += 1
      continue
    }
    const invoice = registerInvoice(call, input)
    result.imported += 1
    // Matches only when exactly one open bill has the invoice total left. With 500, 500 and 800
    // open, an invoice of 800 is matched and one of 500 is left for a person to decide.
    const [bill, another] = openForInvoicing(db, invoice).filter(
      (each) => uninvoiced(each) === invoice.amount,
    )
    if (query.autoMatch === 'false' || !bill || another) continue
    matchBills(call, invoice, [{ billId: bill.id, amount: invoice.amount }])
    result.matched += 1
  }
  return result
}

/**
 * The lazy pattern stops at the nearest closing tag, and [^] also matches line breaks, so content
 * may span several lines.
 */
const elements = (xml: string, name: string) =>
  [...xml.matchAll(new RegExp(`<${name}>([^]*?)</${name}>`, 'g'))].map(([, content]) => content!.trim())

export function readInvoiceXml(xml: string): Partial<InvoiceInput> {
  const text = (name: string, within = xml) => elements(within, name)[0]
  // A missing element counts as 0. For the total that leads to an import error, since the first
  // pass refuses an amount of 0.
  const number = (name: string, within = xml) => Number(text(name, within) ?? 0)
  // Line values are searched within their own element, or each line would get the first one's. The
  // rate turns from a fraction into a percentage, rounded because 0.07 * 100 gives
  // 7.000000000000001; a quantity or price of 0 becomes null.
  return {
    invoiceNo: text('InvoiceNumber'),
    invoiceType: xml.includes('普通发票') ? 'E_NORMAL' : 'E_SPECIAL',
    invoiceDate: text('IssueTime')?.slice(0, 10),
    sellerName: text('SellerName'),
    sellerTaxNo: text('SellerIdNum'),
    buyerName: text('BuyerName'),
    buyerTaxNo: text('BuyerIdNum'),
    amount: number('TotalTax-includedAmount'),
    taxAmount: number('TotalTaxAm'),
    lines: elements(xml, 'IssuItemInformation').map((line, index) => ({
      id: index + 1,
      itemName: text('ItemName', line) ?? '',
      spec: text('SpecMod', line),
      unit: text('MeaUnits', line),
      qty: number('Quantity', line) || null,
      price: number('UnPrice', line) || null,
      amount: number('Amount', line),
      taxRate: Math.round(number('TaxRate', line) * 100),
      taxAmount: number('ComTaxAm', line),
    })),
  }
}
