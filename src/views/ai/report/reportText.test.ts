/*
 * Checks the edges of a week and a leap February in periodAround, and the escaping of a title in
 * printedReport.
 */
import { expect, it } from 'vitest'
import type { AiReport } from '@/api/ai/report'
import { periodAround, printedReport } from './reportText'

// Object.values follows the order of the returned object: start, end, date. Sunday the 9th still
// belongs to the week from Monday the 3rd.
it.each([
  ['WEEK', '2024-06-09', ['2024-06-03', '2024-06-09', '2024-06-06']],
  ['WEEK', '2024-06-03', ['2024-06-03', '2024-06-09', '2024-06-06']],
  ['MONTH', '2024-02-17', ['2024-02-01', '2024-02-29', '2024-02-01']],
] as const)('finds the %s around %s', (periodType, date, period) =>
  expect(Object.values(periodAround({ periodType, date }))).toEqual(period),
)

it("prints a report's title as text", () => {
  const report = {
    title: '</title><img src=//a>',
  } as AiReport
  // Unescaped, the title's closing tag would end the title element and the image would become a
  // real one.
  const page = new DOMParser().parseFromString(printedReport(report), 'text/html')
  expect(page.querySelectorAll('img, script')).toHaveLength(0)
  expect(page.querySelector('h1')!.textContent).toBe(report.title)
})
