// Shifts and the holiday calendar. A change applies from its effective date on; the days before keep their terms.
import type { HolidayDay, RestPattern, Shift, ShiftPayload, ShiftTerms } from '../../../src/api/hr/shift.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { employees, shiftAssigned, type StoredEmployee } from './staff.ts'

/** `savedOn` lies in the week that an alternating pattern describes. */
export type DatedTerms = ShiftTerms & { savedOn: string }

/**
 * The row itself holds the newest terms, which may still lie ahead; `shiftsOf` reaches for them
 * once no entry of `earlier` covers the date. Exactly one row has `isDefault` 1, and
 * `defaultShift` relies on that.
 */
export interface StoredShift extends Row, DatedTerms {
  isDefault: number
  /** Oldest first; `until` is the first day without them. */
  earlier: (DatedTerms & { until: string })[]
}

const REST_PATTERNS = ['DOUBLE', 'SINGLE', 'ALTERNATING_SINGLE', 'ALTERNATING_DOUBLE']

/**
 * The night shift ends at an earlier clock time than it starts, so no code may assume that
 * `endTime` is the greater. `savedOn` is the day of seeding, which makes that week a DOUBLE one
 * for the alternating shift.
 */
export const shifts = defineTable<StoredShift>(() => {
  const usual = { flexMinutes: 10, workHours: 8, isDefault: 0, savedOn: day() }
  const seeds = [
    { name: '标准班', startTime: '09:00', endTime: '18:00', restPattern: 'DOUBLE', isDefault: 1 },
    { name: '车间白班', startTime: '08:00', endTime: '17:00', restPattern: 'ALTERNATING_DOUBLE' },
    { name: '车间夜班', startTime: '22:00', endTime: '06:00', restPattern: 'SINGLE' },
  ] as const
  // `seed` is spread after `usual`, so the first shift's `isDefault: 1` replaces the 0.
  return seeds.map((seed) => ({ ...usual, ...seed, earlier: [] }))
})

/** The shifts that employees had before their present one, oldest first. */
const earlierShifts = defineTable<Row & { employeeId: number; shiftId: number; until: string }>()

/**
 * One date for each year, found by its first four characters. A year without an entry gets no
 * Spring Festival days.
 */
const SPRING_FESTIVALS = ['2025-01-29', '2026-02-17', '2027-02-06', '2028-01-26', '2029-02-13', '2030-02-03']

/**
 * 0 is Sunday and 6 is Saturday. A date without a time is parsed as UTC, so reading the UTC
 * weekday keeps the result independent of the server's time zone.
 */
export const weekdayOf = (date: string): number => new Date(date).getUTCDay()

export function usualHolidays(): Omit<HolidayDay, 'id'>[] {
  const off = (first: string, days: number, name: string) =>
    Array.from({ length: days }, (_, n) => ({
      holidayDate: addDays(first, n),
      type: 'HOLIDAY' as const,
      name,
    }))
  // Covers two years back to one year ahead of the current one.
  return [-2, -1, 0, 1].flatMap((offset) => {
    const year = String(Number(day().slice(0, 4)) + offset)
    const spring = SPRING_FESTIVALS.find((date) => date.startsWith(year))
    // The first Saturday on or after 8 October. In 2026 the 8th is a Thursday (4), so two days are
    // added and the 10th becomes a working day.
    const saturday = addDays(`${year}-10-08`, 6 - weekdayOf(`${year}-10-08`))
    // The Spring Festival block starts on the eve: 2026-02-17 gives 16 to 22 February.
    return [
      ...off(`${year}-01-01`, 1, '元旦'),
      ...(spring ? off(addDays(spring, -1), 7, '春节') : []),
      ...off(`${year}-04-05`, 1, '清明节'),
      ...off(`${year}-05-01`, 3, '劳动节'),
      ...off(`${year}-10-01`, 7, '国庆节'),
      { holidayDate: saturday, type: 'WORKDAY' as const, name: '国庆节调休' },
    ]
  })
}

export const holidays = defineTable<HolidayDay>(usualHolidays)

const defaultShift = (db: Database) => db(shifts).rows.find(({ isDefault }) => isDefault)!

/** The employee's shift on any date. */
export function shiftsOf(db: Database, employee: StoredEmployee): (date: string) => DatedTerms {
  // Two steps lead to the terms: first which shift the employee had on the date, then which
  // version of that shift applied. The history and the default are read once here, so the returned
  // function should not be kept across a change of either.
  const before = db(earlierShifts).rows.filter(({ employeeId }) => employeeId === employee.id)
  const usual = defaultShift(db)
  return (date) => {
    // The rows are oldest first, so the first `until` after the date names the right shift. If
    // none matches, the present assignment counts, and without one of their own the employee falls
    // back to the default.
    const shiftId = before.find(({ until }) => date < until)?.shiftId ?? employee.shiftId
    const shift = db(shifts).find(shiftId) ?? usual
    return shift.earlier.find(({ until }) => date < until) ?? shift
  }
}

/** Weeks begin on Mondays; the first of January 1970 was a Thursday. */
const weekOf = (date: string) => Math.floor((Date.parse(date) / 86_400_000 + 3) / 7)

/**
 * The saved pattern holds for the week of `savedOn` and for weeks an even number away, before or
 * after it. Saved as ALTERNATING_SINGLE on Wednesday 2026-03-11, it reads the same on the 14th and
 * ALTERNATING_DOUBLE on the 21st.
 */
export function restPatternOn({ restPattern, savedOn }: DatedTerms, date: string): RestPattern {
  if (!restPattern.startsWith('ALTERNATING') || (weekOf(date) - weekOf(savedOn)) % 2 === 0) return restPattern
  return restPattern === 'ALTERNATING_SINGLE' ? 'ALTERNATING_DOUBLE' : 'ALTERNATING_SINGLE'
}

function readTerms(body: ShiftPayload): DatedTerms {
  const { name, startTime, endTime } = body
  // An empty pattern counts as missing, hence `||`. The numbers use `??`, so a flexibility of 0 is
  // kept and 0 working hours reach the check below and are refused.
  const restPattern = body.restPattern || 'DOUBLE'
  const [flexMinutes, workHours] = [body.flexMinutes ?? 0, body.workHours ?? 8]
  if (!name?.trim()) throw new Refusal('请输入班次名称', 'Enter the name of the shift')
  // Times run from 00:00 to 23:59. Their order is not compared, because a night shift ends on the
  // next day.
  const isSound =
    [startTime, endTime].every((time) => /^([01]\d|2[0-3]):[0-5]\d$/.test(time)) &&
    REST_PATTERNS.includes(restPattern) &&
    flexMinutes >= 0 &&
    workHours >= 1
  if (!isSound) throw new Refusal('班次设置有误', 'The shift is not valid')
  return { name: name.trim(), startTime, endTime, flexMinutes, workHours, restPattern, savedOn: day() }
}

/**
 * Employees without a shift of their own follow the default, so moving the flag would also change
 * their past. Each of them first gets a history row naming the old default up to `until`; the old
 * one must therefore be found before the flags change.
 */
function makeDefault(db: Database, shift: StoredShift, until: string): void {
  const old = defaultShift(db)
  if (old === shift) return
  for (const { id: employeeId, shiftId } of db(employees).rows) {
    if (!shiftId) db(earlierShifts).insert({ employeeId, shiftId: old.id, until })
  }
  old.isDefault = 0
  shift.isDefault = 1
}

function changeShift({ db, id, body }: Call<ShiftPayload>): void {
  const shift = db(shifts).get(id)
  // Without an effective date the change applies from today. ISO dates compare correctly as text.
  const until = body.effectiveDate || day()
  if (!isDate(until) || until < day()) {
    throw new Refusal('生效日期不能早于今天', 'The effective date cannot lie before today')
  }
  // Taking the flag away here would leave no default; it moves when another shift is saved with
  // it.
  if (shift.isDefault && !body.isDefault) {
    throw new Refusal('请先把另一个班次设为默认班次', 'Make another shift the default first')
  }
  const { earlier, ...terms } = shift
  // Cuts off planned terms that the new change overtakes. Suppose A runs until the 20th with B to
  // follow, and C is saved for the 15th: A and B both end on the 15th, the search finds A first up
  // to then, and B never applies.
  const kept = [...earlier, { ...terms, until }].map((old) => (old.until > until ? { ...old, until } : old))
  // `readTerms` throws before anything is assigned, so a refused payload leaves the shift as it
  // was. The flag is not among its terms and is left to `makeDefault`.
  Object.assign(shift, readTerms(body), { earlier: kept })
  if (body.isDefault) makeDefault(db, shift, until)
}

export default defineModule({
  name: 'hr',

  listeners: [
    shiftAssigned.listen(({ db }, { employee, before, from }) => {
      const own = db(earlierShifts).rows.filter(({ employeeId }) => employeeId === employee.id)
      // An assignment that starts earlier than a planned one shortens it, which keeps the rows
      // ordered by `until` when the new one is appended.
      for (const row of own) if (row.until > from) row.until = from
      db(earlierShifts).insert({
        employeeId: employee.id,
        shiftId: before ?? defaultShift(db).id,
        until: from,
      })
    }),
  ],

  routes({ db, get, post, put, del, resource }) {
    const changing = { perm: 'hr:attendance:config' }

    get<Shift[]>(
      '/hr/shift',
      () =>
        db(shifts).rows.map(({ earlier: _earlier, ...shift }) => ({
          ...shift,
          currentRestPattern: restPatternOn(shift, day()),
        })),
      { perm: ['hr:attendance:list', 'hr:employee:list'] },
    )
    post<number, ShiftPayload>(
      '/hr/shift',
      ({ body }) => {
        // Inserted without the flag even if the body asks for it, so that `makeDefault` still
        // finds the old default and there are not two at once.
        const shift = db(shifts).insert({ ...readTerms(body), isDefault: 0, earlier: [] })
        if (body.isDefault) makeDefault(db, shift, day())
        return shift.id
      },
      changing,
    )
    put('/hr/shift/:id', changeShift, changing)
    del(
      '/hr/shift/:id',
      ({ id }) => {
        if (db(shifts).get(id).isDefault) throw new Refusal('默认班次不能删除', 'The default shift must stay')
        // Past assignments count too: with the shift gone, `shiftsOf` would judge those days by
        // the default instead.
        if ([...db(employees).rows, ...db(earlierShifts).rows].some(({ shiftId }) => shiftId === id)) {
          throw new Refusal('已有员工使用该班次，不能删除', 'Employees work or have worked this shift')
        }
        db(shifts).remove([id])
      },
      changing,
    )

    resource('/hr/holiday', holidays, {
      only: ['list', 'create', 'update', 'remove'],
      perms: { read: 'hr:attendance:list', write: changing.perm },
      paged: false,
      labels: { holidayDate: ['日期', 'Date'], type: ['类型', 'Type'], name: ['名称', 'Name'] },
      required: ['holidayDate', 'type', 'name'],
      unique: ['holidayDate'],
      filters: { year: ({ holidayDate }, year) => holidayDate.startsWith(year) },
      // ISO dates sort by calendar when compared as text.
      sort: (a, b) => a.holidayDate.localeCompare(b.holidayDate),
    })
  },
})
