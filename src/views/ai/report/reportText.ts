/*
 * Turns a report into text: its period, its token total, its markdown source and a complete HTML
 * page for printing. periodAround works the other way, from a picked day to the period that a
 * report request covers. In the printed page the title, dates and disclaimer go through escaped,
 * while the body is whatever markdown makes of the content.
 */
import type { AiReport, AiReportRequest } from '@/api/ai/report'
import { AiReportPeriod } from '@/enums'
import { zonedDate } from '@/utils/date'
import { dateSpan } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { markdown } from '@/utils/markdown'
import { weekRange } from '@/utils/pm/planning'
import { toNumber } from '@/utils/number'

export const PERIOD_COLORS = { WEEK: 'blue', MONTH: 'purple' }

export const periodText = ({ periodStart, periodEnd }: Pick<AiReport, 'periodStart' | 'periodEnd'>) =>
  dateSpan(periodStart, periodEnd)

/**
 * Undefined instead of 0 when there is no prompt count, so an unknown total can be told from a
 * total of zero.
 */
export const tokensOf = ({ promptTokens, completionTokens }: AiReport) =>
  promptTokens == null ? undefined : toNumber(promptTokens) + toNumber(completionTokens)

/** The week from Monday, or the month, that holds the picked day, and the day by which the server is told of it. */
export function periodAround({ periodType, date }: AiReportRequest) {
  const [picked, format] = [zonedDate(date), 'YYYY-MM-DD']
  if (periodType === AiReportPeriod.MONTH) {
    // 2024-02-17 gives 2024-02-01 to 2024-02-29, with the first day as the date.
    const periodStart = picked.startOf('month').format(format)
    return { periodStart, periodEnd: picked.endOf('month').format(format), date: periodStart }
  }
  const [periodStart, periodEnd] = weekRange(date)
  // Three days after Monday is Thursday, which lies in the month and year that hold the larger
  // part of the week: the week from 2024-12-30 is sent as 2025-01-02.
  return { periodStart, periodEnd, date: zonedDate(periodStart).add(3, 'day').format(format) }
}

export const reportMarkdown = ({ title, content }: AiReport) => `# ${title}\n\n${content ?? ''}\n`

/**
 * Enough for text between tags and in double-quoted attributes. Single quotes pass unchanged, so
 * the result doesn't belong in a single-quoted attribute.
 */
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/**
 * One pass over the text keeps the & of a fresh escape from being escaped again, as replacing sign
 * after sign could.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => ESCAPES[sign]!)

/**
 * The page carries its own styles and links no style sheet, so it can be opened apart from the
 * app.
 */
export const printedReport = (report: AiReport) => `<!doctype html>
<meta charset="utf-8">
<title>${escaped(report.title)}</title>
<style>
  body { margin: 24px 32px; color: #222; font-family: 'PingFang SC', 'Microsoft YaHei', system-ui, sans-serif; line-height: 1.8 }
  h1 { margin: 0 0 4px; font-size: 22px }
  h2 { margin-top: 20px; border-bottom: 1px solid #e5e5e5; font-size: 17px }
  h3 { font-size: 15px }
  table { border-collapse: collapse }
  th, td { padding: 3px 8px; border: 1px solid #bbb }
  .meta { color: #888; font-size: 12px }
</style>
<h1>${escaped(report.title)}</h1>
<div class="meta">${escaped(`${periodText(report)} · ${report.createTime ?? ''}`)}</div>
${markdown(report.content)}
<p class="meta">${escaped(translate('ai.report.disclaimer'))}</p>`
