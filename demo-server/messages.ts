import { users } from './access.ts'
import { now } from './clock.ts'
import { defineTable, type Database, type Row } from './state.ts'

export interface MessageRow extends Row {
  userId: number
  title: string
  content: string
  category: 'APPROVAL' | 'REMIND' | 'ALERT' | 'SYSTEM'
  link: string | null
  /** What it is about: the link, unless that leads to several matters. */
  matter: string | null
  readFlag: number
  createTime: string
}

export const messages = defineTable<MessageRow>()

/** What somebody was asked needs no reading once it is settled. */
export function settleMessages(db: Database, matter: string): void {
  for (const message of db(messages).rows) if (message.matter === matter) message.readFlag = 1
}

type Message = Pick<MessageRow, 'title' | 'category'> & Partial<MessageRow>

/** Tells a supplier or customer: whoever has an account of it. */
export function notifyPartner(
  db: Database,
  own: 'supplierId' | 'customerId',
  partnerId: number,
  message: Message,
): void {
  const accounts = db(users).rows.filter((account) => account[own] === partnerId)
  notify(
    db,
    accounts.map(({ id }) => id),
    message,
  )
}

/** Puts a message behind the bell of these people. It replaces the one that they haven't read yet about the same matter. */
export function notify(db: Database, userIds: number[], message: Message): void {
  const { link = null, matter = link } = message
  const values = { content: '', readFlag: 0, createTime: now(), ...message, link, matter }
  for (const userId of new Set(userIds)) {
    const isOutdated = (old: MessageRow) => old.userId === userId && old.matter === matter && !old.readFlag
    const outdated = matter && db(messages).rows.find(isOutdated)
    if (outdated) db(messages).remove([outdated.id])
    db(messages).insert({ ...values, userId })
  }
}
