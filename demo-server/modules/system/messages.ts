/*
 * Seeds two sample notices and lets users list, mark and delete their messages. All users share
 * one table, so each route compares userId with the caller, and ids of other people's messages
 * have no effect.
 */
import type { SystemMessage } from '../../../src/api/system/message.ts'
import { users } from '../../access.ts'
import { moment } from '../../clock.ts'
import { messages, notify } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import type { PageResult } from '../../../src/api/client.ts'

export default defineModule({
  name: 'system',
  partners: true,
  tenants: true,

  seed(db) {
    // Users without a department get only the first notice.
    const staff = db(users).rows.filter((user) => user.deptId !== null)
    const everyone = db(users).rows.map((user) => user.id)
    notify(db, everyone, {
      title: '系统将于本周六 22:00 升级',
      content: '升级预计持续一小时，期间无法登录，请提前保存正在填写的单据。',
      category: 'SYSTEM',
      readFlag: 1,
      createTime: moment(-6, '17:20:00'),
    })
    notify(
      db,
      staff.map((user) => user.id),
      {
        title: '请在月底前提交本月报销单',
        content: '财务部将于每月最后一个工作日集中付款。',
        category: 'REMIND',
        createTime: moment(-2, '10:05:00'),
      },
    )
  },

  routes({ db, get, put, del }) {
    get<PageResult<SystemMessage>>('/system/message', ({ user, query }) => {
      // Only the exact text 'true' limits the list to unread messages, and an empty category does
      // not filter.
      const mine = db(messages).rows.filter(
        (message) =>
          message.userId === user.id &&
          (query.unread !== 'true' || !message.readFlag) &&
          (!query.category || message.category === query.category),
      )
      // Newest first, with the higher id first at equal times. Times are compared as text, so
      // their format must sort in order of time.
      return toPage(
        mine.toSorted((a, b) => b.createTime.localeCompare(a.createTime) || b.id - a.id),
        query,
      )
    })
    put<void, (number | string)[]>('/system/message/read', ({ user, body }) => {
      // An empty list marks all of the caller's messages as read. Ids may arrive as text, hence
      // the conversion.
      const ids = body.map(Number)
      for (const message of db(messages).rows) {
        if (message.userId === user.id && (!ids.length || ids.includes(message.id))) message.readFlag = 1
      }
    })
    del('/system/message/:ids', ({ user, ids }) => {
      const mine = ids.filter((id) => db(messages).find(id)?.userId === user.id)
      db(messages).remove(mine)
    })
  },
})
