/*
 * Checks, with English as the user's language, that print names are translated for reading and
 * that translated labels lead back to their canonical Chinese names. Messages made up for the test
 * are merged into both languages first, since matching compares the two. The last test takes the
 * same path through normalizePrintDoc.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { writeStorage } from '@/utils/storage'

let names: typeof import('./names')
let document: typeof import('./document')

/** The language is chosen when the application starts, so the English one needs modules of its own. */
beforeAll(async () => {
  writeStorage('kesto_erp_locale', 'en-US')
  vi.resetModules()
  // Imported after the reset, so that this is the instance which the modules imported below use as
  // well.
  const { i18n } = await import('@/utils/i18n')
  i18n.global.mergeLocaleMessage('zh-CN', {
    zzPrint: {
      partner: '客户',
      buyer: '买方',
      sign: '{partner}签收',
      at: "{who}{'@'}{where}",
      mark: '〔{text}〕',
    },
  })
  // 'Client' stands for both 客户 and 买方 here, so only the candidates can decide between them.
  // `englishOnly` has no Chinese counterpart and must never match.
  i18n.global.mergeLocaleMessage('en-US', {
    zzPrint: {
      partner: 'Client',
      buyer: 'Client',
      sign: '{partner} Signature',
      at: "{who}{'@'}{where}",
      mark: '({text})?',
      englishOnly: 'Only here',
    },
  })
  names = await import('./names')
  document = await import('./document')
})
afterAll(() => writeStorage('kesto_erp_locale', 'zh-CN'))

test('canonical names are shown translated and stay the same as keys', () => {
  expect(names.printFieldName('supplier')).toBe('供应商')
  // `toString` is inherited by every plain object and must not pass for a message key.
  expect(names.printFieldName('toString')).toBeUndefined()
  expect(names.localizePrintName('供应商')).toBe('Supplier')
  expect(names.localizePrintName('Supplier')).toBe('Supplier')
})

// 'Client Signature' matches the pattern '{partner} Signature'; the captured 'Client' is turned
// back into 客户, which gives 客户签收. 'Ann' has no counterpart and stays as it is. '(x)' must not
// match '({text})?', whose question mark is plain text and not an operator.
test.each([
  ['Order Date', ['订单日期'], '订单日期'],
  ['订单日期', ['订单日期'], '订单日期'],
  ['Prepared By', ['制表', '制单'], '制表'],
  ['Client', ['买方'], '买方'],
  ['Client Signature', ['供应商签收', '客户签收'], '客户签收'],
  ['Ann@Client', ['Ann@买方'], 'Ann@买方'],
  ['(x)', ['〔x〕'], '(x)'],
  ['(x)?', ['〔x〕'], '〔x〕'],
  ['Only here', ['客户'], 'Only here'],
  ['Order Date', [], 'Order Date'],
])('"%s" among %j is %s', (label, candidates, name) => {
  expect(names.matchPrintName(label, candidates)).toBe(name)
})

test('a page that prints English labels keeps them and gets canonical keys', () => {
  const doc = document.normalizePrintDoc(
    {
      title: '生产任务单',
      fields: [
        ['计划数量', 5],
        ['Planned Start', '2026-01-01'],
        ['Commission', 1],
      ],
      columns: [{ title: 'Material Code', key: 'code' }],
      rows: [{ code: 'M-1' }],
      totals: { code: 3 },
      signs: ['Client Signature'],
    },
    'mes.workOrder',
  )
  expect(doc.title).toBe('Work Order')
  // A canonical label is translated, a translated one is kept, and 'Commission', which is no name
  // of this kind, becomes its own key.
  expect(doc.fields.map(({ key, label }) => [key, label])).toEqual([
    ['计划数量', 'Planned Qty'],
    ['计划开工', 'Planned Start'],
    ['Commission', 'Commission'],
  ])
  expect([doc.rows, doc.totals]).toEqual([[{ 物料编码: 'M-1' }], { 物料编码: '3' }])
})
