/*
 * Presses the export button of a list, reads the sheet that comes and checks its first row for
 * missing and repeated titles. Without such a button there is nothing to find.
 */
import type { Locator } from '@playwright/test'
import { readSheet } from 'read-excel-file/node'

/** Exports the list as users do and names the columns that nobody could tell apart. */
export async function exportFaults(content: Locator): Promise<string[]> {
  const button = content.locator('.table-toolbar-end > button[aria-label^="Export"]').first()
  if (!(await button.count())) return []
  // Listening starts before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    content.page().waitForEvent('download', { timeout: 30_000 }),
    button.dispatchEvent('click'),
  ])
  const [titles = []] = await readSheet(await download.path())
  return titles.flatMap((title, index) => {
    if (!title) return [`column ${index + 1} of the export has no title (\`belowTitle\`)`]
    return titles.indexOf(title) < index ? [`the export has two columns "${String(title)}"`] : []
  })
}
