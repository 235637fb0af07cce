import type { Actor } from '../../access.ts'
import { outgoing } from '../../books/opening.ts'
import { movements } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import type { Story } from '../../story.ts'
import { materialByCode } from '../scm/pricing.ts'
import { contacts } from './tables.ts'
import { chargeTicket, issueParts, receiveTicket, workTicket } from './ticketBook.ts'

const CASES = [
  ['REPAIR', 'HIGH', '设备上电后频繁重启', '更换电源板，连续运行两小时正常。'],
  ['CONSULT', 'LOW', '如何接入第三方楼控平台', '已发送通讯点表并远程指导配置。'],
  ['REPAIR', 'MEDIUM', '温度读数偏高约 3℃', '更换温度传感器并重新校准。'],
  ['COMPLAINT', 'HIGH', '到货外箱破损', '已向承运商索赔，并加固后续包装。'],
  ['RETURN', 'MEDIUM', '型号与现场不符，申请换货', '已安排换货。'],
  ['SUGGESTION', 'LOW', '希望增加批量升级功能', '已转研发部，列入下一版本。'],
] as const

const SALES_ID = 3

export function ticketHistory({ db, on, after, every, pick }: Story): void {
  function receive(by: Actor, turn: number, assigneeId: number | null) {
    const [type, priority, title] = CASES[turn % CASES.length]!
    const sale = db(movements).rows.findLast((row) => row.docBizType === 'SALES' && row.serials.length)
    const customerId = sale?.partnerId ?? 1
    return receiveTicket(by, {
      title,
      type,
      priority,
      customerId,
      assigneeId,
      contactId: db(contacts).rows.find((row) => row.customerId === customerId)?.id,
      channel: pick(['PHONE', 'EMAIL', 'ONLINE', 'ONSITE']),
      materialId: sale?.materialId,
      serialNo: sale?.serials[0],
    })
  }

  every(13, 'plan', 'sales', (by, turn) => {
    const ticket = receive(by, turn, pick([SALES_ID, 5, 6]))
    const content = CASES[turn % CASES.length]![3]
    after(pick([1, 1, 1, 2, 3]), 'open', 'sales', (solver) =>
      workTicket(solver, ticket, 'resolve', { content }),
    )
    after(5, 'sell', 'sales', (closer) =>
      workTicket(closer, ticket, 'close', { content: '', satisfaction: pick([3, 4, 4, 5, 5, 5]) }),
    )
  })
  on(-4, 'sell', 'sales', (by) => {
    const ticket = receive(by, 0, SALES_ID)
    workTicket(by, ticket, 'process', { content: '现场检查为进水损坏，不在保修范围，已告知客户收费维修。' })
    const items = outgoing(by, materialByCode(db, 'SEN-T01').id, 1)
    issueParts(by, ticket, { warehouseId: items[0]!.warehouseId, bizDate: day(), remark: null, items })
    chargeTicket(by, ticket, { amount: 380, taxRate: 6, billDate: day(), remark: '上门维修费' })
  })
  on(-1, 'sell', 'sales', (by) => receive(by, 1, null))
}
