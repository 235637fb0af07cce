import {
  getPrintTemplates,
  renderPrintPdf,
  type PrintJob,
  type PrintJobDoc,
  type PrintTemplates,
  type PrintTemplateSettings,
} from '@/api/system/print'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { cache, SETTINGS_HOLD } from '@/utils/cache'
import { translate } from '@/utils/i18n'
import { applyPrintTemplate, normalizePrintDoc } from './document'
import { PRINT_COMMON_KEY, resolvePrintLayout } from './layout'
import { openPrintPreview } from './preview'
import type { PrintDoc } from './printDoc'

/** Has the server draw the documents, in the tenant's template of their kind, and shows the PDF. */
export async function printDocuments<Row extends object>(
  documents: PrintDoc<Row> | readonly PrintDoc<Row>[],
  title = translate('print.common.print'),
  type?: string,
): Promise<void> {
  const docs = [documents].flat().map((doc) => normalizePrintDoc(doc as PrintDoc<Row>, type))
  // The failure has been shown; the defaults print as well.
  const templates = await loadPrintTemplates().catch(() => undefined)
  const notice = 'print'
  message.loading({ content: translate('print.common.generating'), key: notice, duration: 0 })
  try {
    openPrintPreview(await renderPrintPdf(buildPrintPayload(docs, title, type, templates)), title)
  } finally {
    message.destroy(notice)
  }
}

/** The company line of documents that name no company themselves. */
export function printCompanyName(): string {
  return useUserStore().tenantName || translate('print.common.defaultCompany')
}

export function buildPrintPayload(
  documents: readonly PrintJobDoc[],
  title: string,
  type: string | undefined,
  templates: PrintTemplates = {},
  settings: PrintTemplateSettings | undefined = type ? templates[type] : undefined,
): PrintJob {
  const companyName = printCompanyName()
  return {
    type,
    title,
    layout: resolvePrintLayout(settings),
    docs: documents.map((doc) =>
      applyPrintTemplate(
        { ...doc, companyName: doc.companyName || companyName },
        settings,
        templates[PRINT_COMMON_KEY],
      ),
    ),
  }
}

const TEMPLATES = 'print templates'

/** The tenant's template settings by key. Those who edit them need them as they are now. */
export async function loadPrintTemplates(force = false): Promise<PrintTemplates> {
  return cache(TEMPLATES, async () => (await getPrintTemplates()) ?? {}, force ? 0 : SETTINGS_HOLD)
}
