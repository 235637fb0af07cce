/*
 * Turns print jobs into PDF or JRXML and keeps settings and uploaded designs for each template
 * key. Both print routes send the job through checkJob before anything is built. Settings and
 * designs lie in separate maps under the same keys: the listing merges them, and either can be
 * replaced without touching the other. Deleting a template clears both.
 */
import type { PrintJob, PrintTemplates, PrintTemplateSettings } from '../../../src/api/system/print.ts'
import { FileAnswer, NotFound, Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { buildJrxml } from '../../print/jrxml.ts'
import { renderPdf } from '../../print/pdf.ts'
import { defineState } from '../../state.ts'
import { templatesGroup } from './menuGroups.ts'

const templates = defineState(() => new Map<string, PrintTemplateSettings>())
/** Uploaded report designs. They are kept and handed back; this server prints its own layout all the same. */
const designs = defineState(() => new Map<string, { name: string; data: Buffer }>())

const XML = 'application/xml; charset=utf-8'

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      templatesGroup({
        id: 1013,
        name: ['打印模板', 'Print Templates'],
        path: 'print-template',
        component: 'system/print-template/index',
        icon: 'PrinterOutlined',
        perms: 'sys:printTemplate:list',
        buttons: { 'sys:printTemplate:edit': ['修改打印模板', 'Edit print templates'] },
      }),
    ],
  },

  routes({ db, get, post, put, del }) {
    const editing = { perm: 'sys:printTemplate:edit' }

    post<FileAnswer, PrintJob>('/system/print/pdf', async ({ body, say }) => {
      const job = checkJob(body, say)
      const pdf = await renderPdf(job, {
        total: say('合计', 'Total'),
        remark: say('备注：', 'Remark: '),
        page: (page, pages) => say(`第 ${page} 页，共 ${pages} 页`, `Page ${page} of ${pages}`),
      })
      return new FileAnswer(pdf, 'application/pdf')
    })
    post<FileAnswer, PrintJob>(
      '/system/print/jrxml',
      ({ body, say }) => new FileAnswer(buildJrxml(checkJob(body, say)), XML),
    )

    get<PrintTemplates>('/system/print-template', () => {
      // A key may have a design but no settings, so the keys of both maps are needed. With
      // settings for a and designs for a and b, a shows its settings plus the jrxml flag, and b
      // shows the flag alone.
      const keys = new Set([...db(templates).keys(), ...db(designs).keys()])
      return Object.fromEntries(
        [...keys].map((key) => [
          key,
          { ...db(templates).get(key), ...(db(designs).has(key) && { jrxml: true }) },
        ]),
      )
    })
    put<void, PrintTemplateSettings>(
      '/system/print-template/:key',
      ({ params, body }) => {
        // The listing works out jrxml from the stored designs. Saved with the settings, the flag
        // would outlive a deleted design.
        const { jrxml: _jrxml, ...settings } = body
        // Replaces the earlier settings as a whole, so a field left out of the body is gone.
        db(templates).set(params.key!, settings)
      },
      editing,
    )
    del(
      '/system/print-template/:key',
      ({ params }) => {
        db(templates).delete(params.key!)
        db(designs).delete(params.key!)
      },
      editing,
    )

    get('/system/print-template/:key/jrxml', ({ params }) => {
      const design = db(designs).get(params.key!)
      if (!design) throw new NotFound()
      return new FileAnswer(design.data, XML, design.name)
    })
    post(
      '/system/print-template/:key/jrxml',
      async ({ params, upload }) => {
        // Only the first uploaded file counts. Without one, the test below sees undefined and
        // refuses as well.
        const file = (await upload()).files[0]
        if (!file?.data.includes('<jasperReport'))
          throw new Refusal('不是有效的 JRXML 文件', 'Not a JRXML file')
        db(designs).set(params.key!, file)
      },
      editing,
    )
    del(
      '/system/print-template/:key/jrxml',
      ({ params }) => {
        // Settings under the same key stay.
        db(designs).delete(params.key!)
      },
      editing,
    )
  },
})

function checkJob(job: PrintJob, say: Call['say']): PrintJob {
  // Missing measures count as 0, so a job without a layout is refused below.
  const { width = 0, height = 0, margin = 0, fontSize = 0 } = job.layout ?? {}
  // The shorter side less both margins. A sheet of 210 by 297 with margin 10 leaves 190, while 40
  // by 60 with margin 12 leaves 16 and is refused.
  const room = Math.min(width, height) - 2 * margin
  // The comparisons are negated so that NaN, which fails every comparison, is refused too.
  if (!Array.isArray(job.docs) || !(room >= 20) || !(fontSize >= 4 && fontSize <= 72)) {
    throw new Refusal('纸张太小，无法打印', 'The paper leaves no room to print')
  }
  // Returns a copy with a title filled in where none was given; the job passed in is not changed.
  return { ...job, title: job.title || say('打印', 'Print') }
}
