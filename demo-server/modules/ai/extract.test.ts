/*
 * Sends texts to the extraction routes of a started server, signed in as admin: a sales order as a
 * table, the same order as prose, an expense claim and a blank text. Customer, material and unit
 * are taken from the server's own tables, so they can be matched, while 飞毯 and 彩票 are expected to
 * match nothing.
 */
import { expect, it } from 'vitest'
import type { AiExtractCandidate, AiExtraction } from '../../../src/api/ai/extract.ts'
import { startServer, type Answer } from '../../testing.ts'
import { customers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'

it('reads an order from a table or from prose, matches what it knows and marks the rest', async () => {
  const { server, request, signIn } = await startServer()
  await signIn('admin')
  async function send<T = AiExtraction>(path: string, target: string, text: string) {
    const form = new FormData()
    form.append('target', target)
    form.append('text', text)
    return (await request(`POST ${path}`, form)).json<Answer<T>>()
  }
  const customer = server.db(customers).get(2)
  const goods = server.db(materials).rows.find(({ units, status }) => units.length && status === 1)!
  const { unit, ratio } = goods.units[0]!
  const order = `客户：${customer.name}，交货日期：2027年1月5日\n\n编码\t名称\t数量\t单位\t单价\n${goods.code}\t\t2\t${unit}\t30\n\t飞毯\t1\n合计\t\t3`

  const { data, warnings } = (await send('/ai/extract', 'scm.sales-order', order)).data
  // Quantity and price are expected in the material's own unit: with a ratio of 10, 2 packs at 30
  // become 20 at 3, and the total stays 60.
  const line = { materialId: goods.id, qty: 2 * ratio, price: 30 / ratio, unitName: unit }
  expect(data).toMatchObject({
    partnerId: 2,
    deliveryDate: '2027-01-05',
    items: [line, { qty: 1, aiText: '飞毯' }],
  })
  // The line that begins with 合计 must not become a row, or it would bring warnings for items[2].
  expect(warnings.map(({ field }) => field)).toEqual(['items[1].materialId'])

  const prose = `${customer.name}要 ${goods.code} 2${unit}，单价 30 元`
  expect((await send('/ai/extract', 'scm.sales-order', prose)).data.data).toMatchObject({
    partnerId: 2,
    items: [line],
  })
  expect((await send<AiExtractCandidate[]>('/ai/extract/detect', '', order)).data[0]!.key).toBe(
    'scm.sales-order',
  )
  const claim = (
    await send('/ai/extract', 'fin.expense-claim', '日期,费用,金额\n2026/3/2,差旅,480\n2026/2/30,彩票,5')
  ).data
  // 2026/2/30 has the shape of a date but is no day of the calendar.
  expect(claim.warnings.map(({ field }) => field)).toEqual(['items[1].expenseDate', 'items[1].accountId'])
  expect(await send('/ai/extract', 'wms.material', ' ')).toMatchObject({ code: 400 })
})
