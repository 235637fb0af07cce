import { now } from './clock.ts'
import { defineTable, type Database, type Row } from './state.ts'

export interface MessageRow extends Row {
  userId: number
  title: string
  content: string
  category: 'APPROVAL' | 'REMIND' | 'ALERT' | 'SYSTEM'
  link: string | null
  readFlag: number
  createTime: string
}

export const messages = defineTable<MessageRow>()

/** Puts a message behind the bell of these people. */
export function notify(
  db: Database,
  userIds: number[],
  message: Pick<MessageRow, 'title' | 'category'> & Partial<MessageRow>,
): void {
  for (const userId of userIds) {
    db(messages).insert({ content: '', link: null, readFlag: 0, createTime: now(), ...message, userId })
  }
}
