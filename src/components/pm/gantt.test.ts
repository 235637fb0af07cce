/*
 * Checks the positions that the Gantt layout computes, its calendar, and how many days the chart
 * really draws. The expected pixels follow from a day width of 24 and a range that begins two days
 * before the first start.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { ProjectTask } from '@/api/pm/task'
import { calendarOf, layOutGantt } from './gantt'
import GanttChart from './GanttChart.vue'

const task = (planStart: string, planEnd: string, more: Partial<ProjectTask> = {}) =>
  ({ id: 1, name: 'a', progress: 0, planStart, planEnd, ...more }) as ProjectTask

// A bar starts at 2 * 24 + 2 = 50. Three days make it 3 * 24 - 4 = 68 wide, and the milestone ends
// on day 3, at 3 * 24 + 5 = 77.
it.each<[string, ProjectTask, object]>([
  ['one day', task('2024-03-10', '2024-03-10'), { shape: 'bar', left: 50, width: 20 }],
  ['across the clock change', task('2024-03-09', '2024-03-11'), { left: 50, width: 68 }],
  ['a finish before the start', task('2024-03-10', '2024-03-01'), { left: 50, width: 6 }],
  ['a milestone', task('2024-03-10', '2024-03-11', { milestone: 1 }), { shape: 'diamond', left: 77 }],
  [
    'overdue though done',
    task('2024-03-10', '2024-03-10', { overdue: true, status: 'DONE' }),
    { tone: 'overdue' },
  ],
  [
    'a parent milestone',
    task('2024-03-10', '2024-03-10', {
      milestone: 1,
      overdue: true,
      children: [task('2024-03-10', '2024-03-10')],
    }),
    { shape: 'bar', tone: 'summary' },
  ],
])('draws %s, also in New York', (_name, drawn, mark) => {
  // Clocks there went forward on 10 March 2024, so local midnights would be 23 hours apart.
  vi.stubEnv('TZ', 'America/New_York')
  expect(layOutGantt([drawn], '2024-03-10').rows[0]!.mark).toMatchObject(mark)
})

it('splits the months at the year end, and knows today only within the range', () => {
  const tasks = [task('2024-12-30', '2024-12-31')]
  const gantt = layOutGantt(tasks, '2024-12-28')
  // The range runs from 28 December to 5 January, which makes 9 days; 6 January is just outside.
  expect([gantt.dayCount, gantt.todayIndex, layOutGantt(tasks, '2025-01-06').todayIndex]).toEqual([9, 0, -1])
  const { days, months } = calendarOf(gantt, 1, 99)
  expect(months).toMatchObject([
    { index: 0, days: 4 },
    { index: 4, days: 5, date: '2025-01-01' },
  ])
  // The 28th is a Saturday too, but the view starts at index 1.
  expect(days.filter(({ isWeekend }) => isWeekend).map(({ number }) => number)).toEqual([29, 4, 5])
})

it('draws only the days in view when a year is mistyped', () => {
  const chart = mount(GanttChart, { props: { tasks: [task('2026-01-05', '2206-01-05')] } })
  expect(chart.findAll('.day').length).toBeGreaterThan(0)
  expect(chart.findAll('.day').length).toBeLessThan(200)
})
