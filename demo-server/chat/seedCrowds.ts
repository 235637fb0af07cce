// The seeds that are made by rule: a long history and the members of a large group.
import type { ChatState, Group } from './types.ts'
import { addUser } from './users.ts'

const REPORT_DAYS = 300

/** Four lines a day, oldest first: [when, who, what]. */
export function dailyReports(): [string, string, string][] {
  return Array.from({ length: REPORT_DAYS }, (_, index): [string, string, string][] => {
    const day = `${REPORT_DAYS + 3 - index}d`
    const boards = 900 + ((index * 37) % 260)
    const units = 420 + ((index * 53) % 140)
    const faults = (index * 7) % 6
    const inspection = faults
      ? `成品抽检 80 台，${faults} 台返修，已退回车间。`
      : '成品抽检 80 台，全部合格。'
    return [
      [`${day} 17:20`, 'panlei', `贴片车间今日完成主板 ${boards} 片。`],
      [`${day} 17:24`, 'dengjun', `装配车间今日入库 ${units} 台，在制 ${boards - units} 台。`],
      [`${day} 17:35`, 'caiwen', inspection],
      [`${day} 17:50`, 'zhengkai', faults > 3 ? '返修偏多，明早班前会说一下原因。' : '收到，明天按计划排。'],
    ]
  }).flat()
}

const FIRST_DEALER_STAFF_ID = 60_000
const SURNAMES = [...'王李张刘陈杨黄吴徐孙马朱胡郭高罗梁宋唐韩']
const GIVEN_NAMES = '志远 雨桐 建华 思琪 海涛 晓燕 俊杰 文静 振宇 丽娟 子豪 春梅 立新 佳怡 永康'.split(' ')

/** Three hundred people who work for the dealers. They join without a notice that would name them all. */
export function addDealerStaff(state: ChatState, group: Group): void {
  const names = GIVEN_NAMES.flatMap((given) => SURNAMES.map((surname) => surname + given))
  for (const [index, nickname] of names.entries()) {
    const id = FIRST_DEALER_STAFF_ID + index
    const userId = addUser(state, { id, username: `dealer${id}`, nickname, isPartner: true }).id
    group.members.set(userId, { userId, nickname: '', role: 0, muteUntil: 0 })
  }
}
