import { buildLabelHtml } from '@/utils/label/document'
import { resolveLabelLayout, type LabelLayout, type LabelSettings } from '@/utils/label/layout'
import type { LabelRecord, LabelTypeKey } from '@/utils/label/types'
import { loadPrintTemplates } from './printDocuments'
import { printHtml } from './printHtml'

/** The layout that administrators have chosen for the labels, which they save beside the documents' templates. */
export async function loadLabelLayout(key: LabelTypeKey): Promise<LabelLayout> {
  // The failure has been shown; the defaults print as well.
  const templates = await loadPrintTemplates().catch(() => undefined)
  return resolveLabelLayout(key, templates?.[key] as LabelSettings | undefined)
}

/** Prints one label per record, each on a sheet of its own. */
export async function printLabels(key: LabelTypeKey, records: readonly LabelRecord[]): Promise<void> {
  printHtml(await buildLabelHtml(key, records, await loadLabelLayout(key)))
}
