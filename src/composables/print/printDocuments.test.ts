/*
 * Runs printDocuments with the print API mocked, from loading the settings to the open preview,
 * and checks the job sent, the notice and the preview state. The settings stay cached between
 * tests, so their order matters.
 */
import { beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { getPrintTemplates, renderPrintPdf, type PrintTemplates } from '@/api/system/print'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { printPreview } from './preview'
import { loadPrintTemplates, printDocuments } from './printDocuments'

vi.mock('@/api/system/print')

const pdf = new Blob(['%PDF'], { type: 'application/pdf' })
const payslip = { title: '工资条', slip: true, fields: [['姓名', '张三'] as const] }
const sentJob = () => vi.mocked(renderPrintPdf).mock.lastCall![0]

let showNotice: MockInstance<typeof message.loading>
let closeNotice: MockInstance<typeof message.destroy>

// The preview state is shared by the whole module, so each test has to start with it closed.
beforeEach(() => {
  vi.resetAllMocks()
  vi.mocked(renderPrintPdf).mockResolvedValue(pdf)
  showNotice = vi.spyOn(message, 'loading').mockReturnValue(undefined as never)
  closeNotice = vi.spyOn(message, 'destroy').mockReturnValue(undefined as never)
  Object.assign(printPreview, { open: false, url: '', title: '' })
})

test('until the settings can be read, documents print with the defaults', async () => {
  // The first request for settings fails; later ones answer null, which counts as no settings.
  vi.mocked(getPrintTemplates).mockRejectedValueOnce(new Error('down')).mockResolvedValue(null)
  await printDocuments(payslip)
  // The store names no tenant yet, so the company line is the default name.
  expect(sentJob()).toMatchObject({
    type: undefined,
    title: '打印',
    layout: { width: 210, height: 297, margin: 10, fontSize: 10, theme: 'standard' },
    docs: [{ title: '工资条', slip: true, companyName: 'Tavora', note: null }],
  })
  expect(showNotice).toHaveBeenCalledWith({ content: '正在生成打印文件…', key: 'print', duration: 0 })
  expect(closeNotice).toHaveBeenCalledWith('print')
  expect(printPreview).toMatchObject({
    open: true,
    title: '打印',
    url: expect.stringMatching(/^blob:/) as string,
  })

  await printDocuments(payslip)
  await printDocuments(payslip)
  // The failed answer isn't kept, so the second print asks again; the third uses what the second
  // received.
  expect(getPrintTemplates).toHaveBeenCalledTimes(2)
})

test("the tenant's settings of the kind shape every document, in the order given", async () => {
  const templates: PrintTemplates = {
    'hr.payslip': { paper: 'A5', fields: [{ label: '姓名', alias: '员工' }] },
    _common: { companyName: '' },
  }
  vi.mocked(getPrintTemplates).mockResolvedValue(templates)
  // Forced, because the empty settings of the test before are still held.
  await loadPrintTemplates(true)
  useUserStore().tenantName = '华东公司'
  await printDocuments([payslip, { ...payslip, companyName: '子公司' }], '10 月工资条', 'hr.payslip')
  const { type, layout, docs } = sentJob()
  expect([type, layout.width]).toEqual(['hr.payslip', 148])
  // The empty shared company name replaces nothing: the first document takes the tenant's name and
  // the second keeps its own. The alias applies to both.
  expect(docs.map(({ companyName, fields }) => [companyName, fields[0]!.label])).toEqual([
    ['华东公司', '员工'],
    ['子公司', '员工'],
  ])
})

// The error reaches the caller, who has to handle it; the notice has no duration of its own and
// would stay open unless it was closed on failure too.
test('a PDF that fails closes the notice and opens nothing', async () => {
  vi.mocked(renderPrintPdf).mockRejectedValue(new Error('refused'))
  await expect(printDocuments(payslip)).rejects.toThrow('refused')
  expect(closeNotice).toHaveBeenCalledWith('print')
  expect(printPreview.open).toBe(false)
})
