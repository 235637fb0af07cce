/*
 * Checks how the past is played: in what order, at what clock time, and what becomes of events
 * that fail. Each test sets the clock, lets small made-up modules tell their stories through
 * `play`, and compares the log of what ran and when.
 */
import { afterEach, expect, it } from 'vitest'
import { day, now, setClock } from './clock.ts'
import { seedHistory } from './history.ts'
import { createDatabase, defineState } from './state.ts'
import type { Story } from './story.ts'

// The clock is shared by the whole process, so a set time would leak into the next test.
afterEach(() => setClock(null))

function play(...stories: ((story: Story, note: (text: string) => void) => void)[]) {
  const log: string[] = []
  const note = (text: string) => void log.push(`${now().slice(0, 16)} ${text}`)
  const modules = stories.map((tell) => ({ name: 'test', history: (story: Story) => tell(story, note) }))
  // A gap is reported with its stack; only the first line is the same on every machine.
  seedHistory(createDatabase(), modules, (gap) => log.push(gap.split('\n')[0]!))
  return log
}

it("plays all modules' events in the order of days and stages, up to this moment", () => {
  setClock('2026-03-10 10:00:00')
  const log = play(
    ({ on, after }, note) =>
      on(-2, 'sell', 'sales', ({ user }) => {
        note(`sold by ${user.username}`)
        // Days count from the sale on 8 March. Payment falls on 10 March at 15:40, still ahead, so
        // it runs at the present 10:00; the booking on 11 March never runs.
        after(2, 'settle', 'shixin', () => note('paid'))
        after(3, 'book', 'accountant', () => note('booked'))
      }),
    ({ on }, note) => on('2026-03-08', 'buy', 'buyer', () => note('bought')),
  )
  expect(log).toEqual(['2026-03-08 09:20 bought', '2026-03-08 14:00 sold by sales', '2026-03-10 10:00 paid'])
})

it('repeats by days and by months', () => {
  setClock('2026-03-10 20:00:00')
  const monthly = play((story, note) => story.monthly(31, 'close', 'admin', (_by, turn) => note(`${turn}`)))
  // Turn 14 would be 31 March, which is still to come, so turn 13 is the last.
  expect([monthly[0], monthly.at(-1)]).toEqual(['2025-01-31 17:30 0', '2026-02-28 17:30 13'])
  const weekly = play((story, note) => story.every(7, 'buy', 'admin', (_by, turn) => note(`${turn}`)))
  // 420 days in steps of 7 make turn 60 fall on today.
  expect(weekly.slice(-2)).toEqual(['2026-03-03 09:20 59', '2026-03-10 09:20 60'])
})

it('reports a failed event and goes on; tables that it opens are seeded as of today', () => {
  setClock('2026-03-10')
  const seededOn = defineState(() => day())
  const log = play(({ on, after, db }, note) => {
    // The buy stage (09:20) precedes the sell stage (14:00) that asks for it on the same day, so
    // `on` throws.
    on(-9, 'sell', 'sales', () => after(0, 'buy', 'buyer', () => note('before its cause')))
    on(-8, 'buy', 'buyer', () => note(db(seededOn)))
  })
  expect(log).toEqual([expect.stringContaining('too late'), '2026-03-02 09:20 2026-03-10'])
})
