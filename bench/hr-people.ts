/*
 * Builds a workbook of 2,000 employees in memory and takes it through the import dialog, timing
 * first the reading and checking, then the import itself. The workbook is finished before the
 * clock starts, so writing it does not count.
 */
import writeXlsxFile from 'write-excel-file/node'
import type { Case } from '../scripts/bench/visit.ts'

const HEADER = ['工号', '姓名', '性别', '手机号（登录账号）', '部门', '职位', '入职日期']
/**
 * The values stand in the order of HEADER. Numbers and phones differ by row: n = 1999 gives N1999
 * and 13600001999.
 */
const line = (n: number) => [
  `N${n}`,
  `员工${n}`,
  '女',
  String(13_600_000_000 + n),
  '装配车间',
  '装配技工',
  '2025-03-01',
]

export default [
  {
    name: 'an import of 2,000 employees',
    async run(visit) {
      const { page } = visit
      const buffer = await writeXlsxFile([
        HEADER,
        ...Array.from({ length: 2000 }, (_, n) => line(n)),
      ]).toBuffer()
      await visit.open('/hr/employee')
      await page.getByRole('button', { name: /^导\s?入$/ }).click()
      const dialog = page.getByRole('dialog')
      await dialog.getByText('下载导入模板').waitFor()

      const began = performance.now()
      await dialog
        .locator('input[type=file]')
        .setInputFiles({ name: '员工.xlsx', mimeType: 'application/zip', buffer })
      await dialog.getByText('共 2000 行', { exact: true }).waitFor()
      visit.record('read and checked', performance.now() - began, 'ms', 1000)

      // Searched within the dialog, because the page behind it has a button of the same name.
      const send = () => dialog.getByRole('button', { name: /^导\s?入$/ }).click()
      await visit.untilShown('imported', send, '.ant-modal .ant-alert-success')
    },
  },
] satisfies Case[]
