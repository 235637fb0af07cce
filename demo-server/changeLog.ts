// The history of a record's changes.
import type { Text } from './answers.ts'
import { now } from './clock.ts'
import { defineTable, type Database, type Row } from './state.ts'
import type { User } from './user.ts'

export interface ChangeLogRow extends Row {
  bizType: string
  bizId: number
  fieldName: string
  fieldLabel: string
  oldValue: string | null
  newValue: string | null
  createByName: string
  createTime: string
}

export const changeLog = defineTable<ChangeLogRow>()

/**
 * Null and undefined both give null, so a change between them is not noted, nor is one from 1 to
 * '1'. Objects compare by their JSON, where the order of keys counts.
 */
const asText = (value: unknown): string | null =>
  value == null ? null : typeof value === 'object' ? JSON.stringify(value) : String(value)

/** Notes the fields that changed; a record's creation is not noted. */
export function logChanges<T extends object>(
  db: Database,
  record: { bizType: string; bizId: number },
  before: T,
  after: T,
  user: User,
  labels: Partial<Record<string, Text>> = {},
): void {
  // Goes by the fields of `after`: one that only `before` has is not noted, while one that only
  // `after` has is noted with an old value of null.
  for (const fieldName of Object.keys(after)) {
    const [oldValue, newValue] = [before, after].map((row) =>
      asText((row as Record<string, unknown>)[fieldName]),
    )
    if (oldValue === newValue || /^(update|create)(Time|By|ByName)$/.test(fieldName)) continue
    db(changeLog).insert({
      ...record,
      fieldName,
      fieldLabel: labels[fieldName]?.[0] ?? fieldName,
      oldValue: oldValue ?? null,
      newValue: newValue ?? null,
      createByName: user.nickname,
      createTime: now(),
    })
  }
}
