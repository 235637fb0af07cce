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

/** What somebody was asked needs no reading once it is settled. */
export function settleMessages(db: Database, link: string): void {
  for (const message of db(messages).rows) if (message.link === link) message.readFlag = 1
}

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
