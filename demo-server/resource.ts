/*
 * Builds the usual routes for one table: list, options, single row, create, update, remove and
 * named actions. Reading goes through `seen`, which holds what `seenBy` gives for the caller, and
 * then through `show`; filters, sorting and paging work on the shown rows, so computed fields can
 * be searched too. Creating and updating meet in `save`, which makes its checks before it writes.
 */
import type { Switchable } from '../src/api/client.ts'
import { eachOf, Refusal, type Text } from './answers.ts'
import { logChanges } from './changeLog.ts'
import { now } from './clock.ts'
import { seenBy } from './dataScope.ts'
import type { Api, Call, Fields, Resource, ResourceOptions, RouteOptions, Verb } from './module.ts'
import { isFound } from './search.ts'
import type { NewRow, Row, State, Table } from './state.ts'

/**
 * Fields found by a part of their text, such as orderNo or customerName; others, such as status,
 * have to match in full unless `search` names them.
 */
const TEXT_FIELD =
  /^(name|title|label|code|no|remark|phone|address)$|(Name|Title|Label|Code|No|Remark|Phone)$/
const RANGE = /^(begin|start|from|end|to)(Date|Time)?$/

export function createResource(api: Omit<Api, 'resource'>, reportGap: (text: string) => void): Resource {
  return function resource<T extends Row, Shown extends object = T>(
    path: string,
    state: State<Table<T>>,
    options: ResourceOptions<T, Shown> & { only?: Verb[] } = {},
  ) {
    const { perms, readers = [], labels = {}, only, actions = {} } = options
    const table = api.db(state)
    const seen = (call: Call) => seenBy(call)(state)
    const serves = (verb: Verb) => !only || only.includes(verb)
    // A text such as shop gives shop:list or shop:add, one for each action; an object knows only
    // read, for the list, and write for the rest.
    const needs = (action: string): RouteOptions => {
      if (typeof perms === 'string') return { perm: `${perms}:${action}` }
      return { perm: action === 'list' ? perms?.read : perms?.write }
    }
    const reading = options.shared ? {} : { perm: [needs('list').perm ?? [], readers].flat() }

    const show = (row: T, call: Call) => options.show?.(row, call) ?? (row as unknown as Shown)
    const sorted = (rows: Shown[]) =>
      options.sort ? rows.toSorted(options.sort) : rows.toSorted((a, b) => (b as Row).id - (a as Row).id)

    function listed(call: Call): Shown[] {
      const all = seen(call).rows.map((row) => show(row, call))
      // Values of the query win over defaults, and an empty one then drops the filter, so
      // `?status=` also lifts a default status.
      const tests = Object.entries({ ...options.defaults, ...call.query }).flatMap(([key, value]) => {
        if (value === undefined || value === '' || key === 'current' || key === 'size') return []
        const test = filterFor(key, value, all, options, call)
        // An unknown key is reported but narrows nothing.
        if (!test) reportGap(`GET ${path}: nothing filters by "${key}"`)
        return test ?? []
      })
      return sorted(all.filter((row) => tests.every((test) => test(row))))
    }

    function save(values: Partial<T>, old: T | undefined, call: Call): T {
      // Checked as merged, so an update may leave out required fields that the row already has.
      const next = { ...old, ...values }
      const label = (key: string): Text => labels[key] ?? [key, key]
      for (const key of options.required ?? []) {
        const value = next[key]
        if (value == null || (typeof value === 'string' && !value.trim())) {
          throw new Refusal(`请填写${label(key)[0]}`, `${label(key)[1]} is required`)
        }
      }
      for (const key of options.unique ?? []) {
        // Looks at the whole table, not just at what the caller sees. `row !== old` lets a row
        // keep its own value, and empty values may repeat.
        if (next[key] && table.rows.some((row) => row !== old && row[key] === next[key])) {
          throw new Refusal(`${label(key)[0]}已存在`, `${label(key)[1]} already exists`)
        }
      }
      options.check?.(values, old, call)
      if (!old) {
        const { id, nickname } = call.user
        const created = { createTime: now(), createBy: id, createByName: nickname, ...values }
        const row = table.insert(created as unknown as NewRow<T>)
        options.saved?.(row, undefined, call)
        return row
      }
      // A copy, so that the log and `saved` still have the old values if the table changes the row
      // itself.
      const before = { ...old }
      const row = table.update(old.id, { ...values, updateTime: now() })
      if (options.log) {
        logChanges(api.db, { bizType: options.log, bizId: row.id }, before, row, call.user, labels)
      }
      options.saved?.(row, before, call)
      return row
    }

    if (serves('list')) {
      api.get(
        path,
        (call) => (options.paged === false ? listed(call) : toPage(listed(call), call.query)),
        reading,
      )
    }
    const { option } = options
    if (option) {
      const statusOf = (row: Shown) => (row as Switchable).status
      api.get(`${path}/options`, (call) =>
        listed(call).map((row) => ({ ...option(row), status: statusOf(row) })),
      )
    }
    if (serves('get')) {
      api.get(
        `${path}/:id`,
        (call) => {
          const row = seen(call).get(call.id)
          return { ...show(row, call), ...options.detail?.(row, call) }
        },
        reading,
      )
    }
    if (serves('create')) {
      api.post<number, Partial<T>>(
        path,
        (call) => save(withoutId(call.body), undefined, call as Call).id,
        needs('add'),
      )
    }
    if (serves('update')) {
      const update = (call: Call<Partial<T>>) => {
        save(withoutId(call.body), seen(call as Call).get(call.id), call as Call)
      }
      api.put<void, Partial<T>>(`${path}/:id`, update, needs('edit'))
      api.put<void, Partial<T>>(`${path}/:id/status`, update, needs('edit'))
    }
    if (serves('remove')) {
      api.del(
        `${path}/:ids`,
        (call) => {
          // All rows are fetched and checked before the first is removed, so a refusal leaves
          // every one in place; `removed` still gets the rows afterwards.
          const rows = call.ids.map((id) => seen(call).get(id))
          eachOf(rows, (row) => options.removing?.(row, call))
          table.remove(call.ids)
          for (const row of rows) options.removed?.(row, call)
        },
        needs('remove'),
      )
    }
    for (const [name, act] of Object.entries(actions)) {
      const run = (call: Call) => act(seen(call).get(call.id), call)
      const perm = {
        perm: [needs(name).perm, needs('edit').perm].flat().filter((each) => each !== undefined),
      }
      api.post(`${path}/:id/${name}`, run, perm)
      api.put(`${path}/:id/${name}`, run, perm)
    }
  }
}

function withoutId<T extends object>(body: T): T {
  // A body can't choose or change the id, nor the time of creation.
  const { id: _id, createTime: _time, ...values } = body as Fields
  return values as T
}

function filterFor<Shown extends object, T extends Row>(
  key: string,
  value: string,
  rows: Shown[],
  options: ResourceOptions<T, Shown>,
  call: Call,
): ((row: Shown) => boolean) | undefined {
  const field = (row: Shown, name: string) => (row as Fields)[name]
  // An empty list can't show which fields there are, so it counts as having them all; no gap is
  // reported then.
  const has = (name: string) => !rows.length || rows.some((row) => name in row)
  const textOf = (row: Shown, name: string) => String(field(row, name) ?? '')

  const own = options.filters?.[key]
  if (own) return (row) => own(row, value, call)
  if (key === 'keyword') {
    const names = options.search ?? Object.keys(rows[0] ?? {}).filter((name) => TEXT_FIELD.test(name))
    return (row) => isFound(value, ...names.map((name) => textOf(row, name)))
  }
  const range = RANGE.exec(key)
  const date = options.date ?? 'createTime'
  if (range && has(date)) {
    const isStart = /^(begin|start|from)/.test(key)
    return (row) => {
      // Cut to the length of the bound: 2026-01-12 08:30 counts as 2026-01-12 and so still lies
      // within an end of that day. Rows without a date are outside.
      const at = String(field(row, date) ?? '').slice(0, value.length)
      return isStart ? at >= value : at !== '' && at <= value
    }
  }
  if (!has(key)) return undefined
  if (TEXT_FIELD.test(key) || options.search?.includes(key as keyof Shown & string))
    return (row) => isFound(value, textOf(row, key))
  // Compared as text, since query values are texts: 1 matches the number 1.
  return (row) => String(field(row, key) ?? '') === value
}

/** One page of a list, as every paged answer has it. */
export function toPage<T>(rows: T[], query: Call['query']): { records: T[]; total: number } {
  // Without a usable size 10 rows are given, otherwise at least 1 and at most 1000. Page 3 of 10
  // starts at index 20; a page past the end is empty but still has the total.
  const size = Math.min(Math.max(Number(query.size) || 10, 1), 1000)
  const start = (Math.max(Number(query.current) || 1, 1) - 1) * size
  return { records: rows.slice(start, start + size), total: rows.length }
}
