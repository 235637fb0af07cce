// The company's past. Modules say what happened on which day; all of it is played in order, with the clock set back,
// by the functions that requests use.
import { actor } from './access.ts'
import { addDays, atTime, day, monthDay, now, period } from './clock.ts'
import { messages } from './messages.ts'
import type { Module } from './module.ts'
import { defineState, type Database } from './state.ts'
import type { Act, Stage, Story } from './story.ts'

const MONTHS = 14

/** The books begin on the first of a month, at least 420 days ago. */
export const booksBegin = defineState(() => ({ date: monthDay(-MONTHS, 1), period: period(-MONTHS) }))

/** A working day: what comes in is there before anything goes out, and the books come last. */
const STAGES: Record<Stage, string> = {
  open: '08:00:00',
  plan: '08:40:00',
  buy: '09:20:00',
  inspect: '10:30:00',
  make: '11:10:00',
  sell: '14:00:00',
  settle: '15:40:00',
  book: '16:30:00',
  close: '17:30:00',
}

interface Event {
  module: string
  who: string
  act: Act
}

function play(db: Database, modules: Module[], reportGap: (text: string) => void): void {
  const [first, today, present] = [db(booksBegin).date, day(), now()]
  const agenda = new Map<string, Event[]>()
  let playing = ''

  for (const { name: module, history } of modules) {
    const on: Story['on'] = (when, stage, who, act) => {
      const date = typeof when === 'number' ? addDays(today, when) : when
      const time = `${date} ${STAGES[stage]}`
      if (date < first || time < playing) throw new Error(`It is too late for an event at ${time}`)
      if (!agenda.has(time)) agenda.set(time, [])
      agenda.get(time)!.push({ module, who, act })
    }
    try {
      history?.({ db, today, on, ...repetitions(on), ...chance() })
    } catch (error) {
      reportGap(`history of ${module}: ${(error as Error).stack}`)
    }
  }

  for (let date = first; date <= today; date = addDays(date, 1)) {
    for (const clock of Object.values(STAGES)) {
      playing = `${date} ${clock}`
      // All of today has happened, at whatever hour the server starts.
      const time = playing < present ? playing : present
      for (const { module, who, act } of agenda.get(playing) ?? []) {
        try {
          atTime(time, () => act(actor(db, who)))
        } catch (error) {
          reportGap(`history of ${module} at ${playing}: ${(error as Error).stack}`)
        }
      }
    }
  }
}

/** Plays the past without leaving a year of unread messages behind the bell. */
export function seedHistory(db: Database, modules: Module[], reportGap: (text: string) => void): void {
  const known = db(messages).rows.length
  play(db, modules, reportGap)
  const stale = db(messages)
    .rows.slice(known)
    .filter(({ createTime }) => createTime < day(-3))
  db(messages).remove(stale.map(({ id }) => id))
}

const repetitions = (on: Story['on']): Pick<Story, 'after' | 'every' | 'monthly'> => ({
  after: (days, ...event) => on(day(days), ...event),
  every(days, stage, who, act) {
    const last = Math.floor((MONTHS * 30) / days)
    for (let turn = 0; turn <= last; turn += 1) on((turn - last) * days, stage, who, (by) => act(by, turn))
  },
  monthly(date, stage, who, act) {
    for (let turn = 0; turn <= MONTHS; turn += 1) {
      on(monthDay(turn - MONTHS, date), stage, who, (by) => act(by, turn))
    }
  },
})

function chance(): Pick<Story, 'between' | 'pick'> {
  const MODULUS = 2 ** 31 - 1
  let state = 20_240_607
  const between = (least: number, most: number) => {
    state = (state * 48_271) % MODULUS
    return least + Math.floor((state / MODULUS) * (most - least + 1))
  }
  return { between, pick: (choices) => choices[between(0, choices.length - 1)]! }
}
