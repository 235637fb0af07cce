/*
 * Pins what the print registry holds and how a document passes through the functions beside it. A
 * described document first becomes plain text cells under canonical names (normalizePrintDoc),
 * then takes on the saved settings, which find its items by those names (applyPrintTemplate). The
 * sample document is built from a registry template alone, without a page's data. The expected
 * texts are Chinese because canonical names are.
 */
import { expect, test } from 'vitest'
import { applyPrintTemplate, buildSamplePrintDocument, normalizePrintDoc } from './document'
import { printTemplateRegistry, printTemplatesByKey, standardPrintColumns } from './registry'

test('every registered kind has its canonical names', () => {
  const texts = printTemplateRegistry.flatMap(({ module, name, fields, columns, signs }) => [
    module,
    name,
    ...fields,
    ...columns.map(({ title }) => title),
    ...signs,
  ])
  // `every` passes on an empty list, so it is the exact list of kinds below that rules out an
  // empty registry.
  expect(texts.every((text) => typeof text === 'string' && text)).toBe(true)
  const sizes = printTemplateRegistry.map(({ key, fields, columns, signs, note }) => {
    return `${key} ${fields.length} ${columns.length} ${signs.length} ${note}`
  })
  // The numbers count header fields, columns and signs; the flag tells whether the kind has a
  // note. The order of the registry counts as well.
  expect(sizes).toEqual([
    'scm.purchaseOrder 9 10 3 true',
    'scm.salesOrder 9 10 3 true',
    'scm.purchaseIn 8 11 3 true',
    'scm.purchaseReturn 8 11 3 true',
    'scm.salesOut 8 12 3 true',
    'scm.salesReturn 8 11 3 true',
    'scm.pickList 6 7 3 true',
    'scm.wavePick 4 7 3 true',
    'scm.packingList 7 5 3 true',
    'wms.in 6 10 3 true',
    'wms.out 6 10 3 true',
    'wms.transfer 5 10 3 true',
    'fin.voucher 3 5 4 false',
    'fin.balanceSheet 3 8 3 false',
    'fin.incomeStatement 3 5 3 false',
    'fin.cashFlow 3 3 3 false',
    'fin.partnerStatement 5 8 4 true',
    'mes.workOrder 6 9 3 true',
    'hr.payslip 19 0 0 false',
  ])
  // A Set keeps the order of first insertion, so modules are expected in the order in which their
  // first template is registered.
  expect([...new Set(printTemplateRegistry.map(({ module }) => module))]).toEqual([
    '供应链',
    '仓库',
    '财务',
    '生产',
    '人力',
  ])
  expect(printTemplatesByKey['fin.voucher']!.columns).toEqual([
    { title: '摘要' },
    { title: '会计科目' },
    { title: '部门 / 辅助' },
    { title: '借方金额', align: 'right' },
    { title: '贷方金额', align: 'right' },
  ])
})

/**
 * The second line holds null, 0 and false on purpose: null has to stay null, while the other two
 * have to become the texts '0' and 'false'.
 */
const lines = [
  { materialCode: 'M-1', qty: 2.5, checked: true },
  { materialCode: null, qty: 0, checked: false },
]

// The label 地址 comes with the id 收货仓库, so it keeps its label but gets the id as key.
test('a document is written with canonical keys and every value as text', () => {
  const doc = normalizePrintDoc(
    {
      title: '采购订单',
      no: 17,
      fields: [
        ['供应商', '华东钢材'],
        ['地址', undefined, true, '收货仓库'],
      ],
      columns: [
        ...standardPrintColumns<(typeof lines)[number]>().slice(0, 2),
        { title: '数量', key: 'qty', align: 'right', width: 20 },
        { title: '验收', value: (line) => line.checked, width: 0 },
      ],
      rows: lines,
      totals: { qty: 2.5, materialCode: null },
      signs: ['制单', ['审核', '李四']],
      sections: [{ title: '工序', columns: [{ title: '工序号', key: 'seq' }], rows: [{ seq: 10 }] }],
    },
    'scm.purchaseOrder',
  )
  // Widths and totals differ in what they drop: a width of 0 is left out, and so is the total of
  // null for materialCode, while the 2.5 of `qty` moves under the column's canonical name 数量. Row
  // cells move the same way, from the row's member to the column's key.
  expect(doc).toEqual({
    title: '采购订单',
    no: '17',
    companyName: undefined,
    note: null,
    slip: false,
    fields: [
      { key: '供应商', label: '供应商', value: '华东钢材', wide: false },
      { key: '收货仓库', label: '地址', value: null, wide: true },
    ],
    columns: [
      { key: '序号', title: '序号', right: false },
      { key: '物料编码', title: '物料编码', right: false },
      { key: '数量', title: '数量', right: true, width: 20 },
      { key: '验收', title: '验收', right: false },
    ],
    rows: [
      { 序号: '1', 物料编码: 'M-1', 数量: '2.5', 验收: 'true' },
      { 序号: '2', 物料编码: null, 数量: '0', 验收: 'false' },
    ],
    totals: { 数量: '2.5' },
    signs: [
      { key: '制单', label: '制单', value: null },
      { key: '审核', label: '审核', value: '李四' },
    ],
    sections: [
      {
        title: '工序',
        columns: [{ key: '工序号', title: '工序号', right: false }],
        rows: [{ 工序号: '10' }],
      },
    ],
  })
})

/**
 * Normalized without a kind, so each label is its own key. The tests below can share it because
 * applyPrintTemplate changes a copy.
 */
const payslip = normalizePrintDoc({
  title: '工资条',
  companyName: '甲公司',
  note: '备注',
  fields: [
    ['姓名', '张三'],
    ['销售提成', 5],
    ['工号', 7],
    ['部门', '销售'],
  ],
  columns: [{ title: '金额', key: 'amount' }],
})

// 没有的 matches no field, the second 部门 comes too late to count, and 销售提成 isn't named at all.
test('saved settings order, rename, hide and size what they name', () => {
  const printed = applyPrintTemplate(
    payslip,
    {
      title: '薪资单',
      showNote: false,
      fields: [
        { label: '部门', alias: '所属部门' },
        { label: '没有的' },
        { label: '姓名' },
        { label: '部门', alias: '又一次' },
        { label: '工号', hidden: true },
      ],
      columns: [{ title: '金额', alias: '元', width: 30 }],
    },
    { companyName: '集团' },
  )
  // 部门 and 姓名 come in the order of the settings, then the unnamed 销售提成; the hidden 工号 must not
  // come back among the unnamed ones.
  expect(printed.fields.map(({ label }) => label)).toEqual(['所属部门', '姓名', '销售提成'])
  expect(printed.columns).toEqual([{ key: '金额', title: '元', right: false, width: 30 }])
  // The shared company name beats the document's own 甲公司, and a note that is switched off is
  // removed as a member, not just emptied.
  expect([printed.title, printed.companyName, 'note' in printed]).toEqual(['薪资单', '集团', false])
  // Hiding the company wins even over the shared name.
  expect(applyPrintTemplate(payslip, { showCompany: false }, { companyName: '集团' }).companyName).toBe('')
})

// With `jrxml` set, the title, the hidden company and the hidden field in the same settings must
// have no effect.
test('an uploaded design leaves everything but the shared company name to itself', () => {
  const settings = {
    jrxml: true,
    title: '薪资单',
    showCompany: false,
    fields: [{ label: '姓名', hidden: true }],
  }
  expect(applyPrintTemplate(payslip, settings)).toEqual(payslip)
  expect(applyPrintTemplate(payslip, settings, { companyName: '集团' })).toEqual({
    ...payslip,
    companyName: '集团',
  })
})

test('a sample document shows each kind of value', () => {
  // 金额 matches the pattern for numeric names and gets an amount; 行次 doesn't and gets a sample
  // text.
  const sample = buildSamplePrintDocument(printTemplatesByKey['fin.cashFlow']!)
  expect(sample.rows).toHaveLength(3)
  expect(sample.rows[2]).toEqual({ 项目: '示例项目', 行次: '示例行次', 金额: '100.00' })
  // A payslip has no columns, so it gets no rows either.
  const slip = buildSamplePrintDocument(printTemplatesByKey['hr.payslip']!)
  expect([slip.slip, slip.fields.length, slip.rows, slip.signs, 'note' in slip]).toEqual([
    true,
    19,
    [],
    [],
    false,
  ])
  // Row numbers count from 1, so the row at index 1 shows '2'.
  expect(buildSamplePrintDocument(printTemplatesByKey['scm.salesOut']!).rows[1]).toMatchObject({ 序号: '2' })
})
