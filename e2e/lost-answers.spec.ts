// The line breaks after the server has stored what it was sent: nobody may store it twice without knowing. And nobody may lose
// what they have typed because the server is in trouble.
import type { Page } from '@playwright/test'
import writeXlsxFile from 'write-excel-file/node'
import { actor } from '../demo-server/access.ts'
import { raiseBill } from '../demo-server/books/bills.ts'
import { holdStock } from '../demo-server/books/holds.ts'
import { incoming } from '../demo-server/books/opening.ts'
import { moveStock } from '../demo-server/books/stock.ts'
import { day } from '../demo-server/clock.ts'
import { openTasks, transfer } from '../demo-server/modules/workflow/engine.ts'
import { startRequest } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, dialog, field, number, pick, press, row, rowButtons, sees, told } from './steps.ts'

/** The posts that reach the server at the address; the answer to the first one is lost. */
async function losing(page: Page, address: string): Promise<string[]> {
  // Filled by the route after it is returned, so callers can look at its length at any later time.
  const stored: string[] = []
  await page.route(address, async (route) => {
    if (route.request().method() !== 'POST') return route.fallback()
    // The request goes to the server first and its answer is dropped afterwards. Aborting straight
    // away would be another case, in which nothing has been stored.
    const answer = await route.fetch()
    stored.push(route.request().url())
    // Only the first answer is lost; a further post would be counted and answered normally.
    if (stored.length === 1) await route.abort('connectionreset')
    else await route.fulfill({ response: answer })
  })
  return stored
}

/** Tries again by the same button, thinks better of it, then insists. */
async function repeat(page: Page, send: () => Promise<void>, stored: string[]): Promise<void> {
  await told(page, '没有收到结果，可能已经提交成功')
  // The second try must stop at a question instead of going out.
  await send()
  await sees(page, '可能已经提交成功，仍要再提交一次？')
  await button(dialog(page), '取消').click()
  // After '取消' the list still holds the first post alone.
  expect(stored).toHaveLength(1)
}

test('what may have been stored is told, shown and sent again only after a yes', async ({ page, demo }) => {
  const by = actor(demo.server.db, 'warehouse')
  const moved = moveStock(by, { bizType: 'IN', docBizType: 'OTHER', docNo: 'IN-HELD' }, [
    incoming(demo.server.db, 1, 4),
  ])
  // Puts the goods just received on hold, so that the step on held stock has a row to release.
  holdStock(by, moved[0]!)
  await demo.signIn(page, 'admin')

  await test.step('an application', async () => {
    const stored = await losing(page, '**/api/workflow/instance')
    await page.goto('/workflow/start')
    await button(page, /样品领用/).click()
    await field(page, '样品').fill('温控面板')
    await number(page, '数量').fill('1')
    await pick(page, '用途', '内部测试')
    // Kept as a function, because repeat has to press the very same button again.
    const send = () => button(page, '提交审批').click()
    await send()
    await repeat(page, send, stored)
  })

  await test.step('an approval, which leaves nothing to send again', async () => {
    const { db } = demo.server
    const request = startRequest(db, 'regular_employment', actor(db, 'fangmin').user.id, {})
    // Hands the first open task to user 1, so that the page opened below has something to approve.
    transfer(db, openTasks(db, request)[0]!, by.user, 1)
    const stored = await losing(page, '**/api/workflow/task/**')
    await page.goto(`/workflow/todo?instanceId=${request.id}`)
    await button(page, '同意').click()
    await button(dialog(page), '同意').click()
    await told(page, '没有收到结果，可能已经提交成功')
    // The page must have learnt the new state in spite of the lost answer. With the button gone
    // there is nothing to repeat, so only the count is checked.
    await expect(button(page, '同意')).toHaveCount(0)
    expect(stored).toHaveLength(1)
  })

  await test.step('an attachment, which shows at once', async () => {
    const stored = await losing(page, '**/api/system/attachment')
    await page.goto('/crm/customer?customerId=1')
    await page.getByRole('tab', { name: '附件' }).click()
    const file = { name: '需求.txt', mimeType: 'text/plain', buffer: Buffer.from('20 间') }
    const send = () => page.locator('.attachments input[type=file]').setInputFiles(file)
    // A file can be put into the input at any time, so the test waits until the page is ready to
    // take one.
    await expect(button(page, '上传附件')).toBeEnabled()
    await send()
    // The upload is listed although its answer never came, so the user can see that it was stored.
    await expect(button(page, '下载 需求.txt')).toBeVisible()
    await repeat(page, send, stored)
  })

  await test.step('held stock', async () => {
    const stored = await losing(page, '**/api/wms/hold/**')
    await page.goto('/wms/hold')
    await press(row(page, 'IN-HELD'), '放行')
    const send = () => button(dialog(page), '放行').click()
    await send()
    // The list behind has caught up while the dialog is still open, and repeat presses the button
    // in that dialog.
    await expect(rowButtons(row(page, 'IN-HELD'), '放行')).toHaveCount(0)
    await repeat(page, send, stored)
  })

  await test.step('imported bills', async () => {
    const stored = await losing(page, '**/api/fin/opening/bills/AP/import')
    await page.goto('/fin/opening')
    await button(page, '导入期初应付').click()
    // A heading and one bill of 5, dated 500 days back, written in memory.
    const buffer = await writeXlsxFile([
      ['往来单位（编码或名称）', '单据日期', '金额'],
      ['S0001', day(-500), 5],
    ]).toBuffer()
    await dialog(page)
      .locator('input[type=file]')
      .setInputFiles({ name: 'opening.xlsx', mimeType: '', buffer })
    const send = () => button(dialog(page), '导入').click()
    await send()
    await repeat(page, send, stored)
  })
})

test('a server in trouble leaves the amounts of a receipt as they were typed', async ({ page, demo }) => {
  const by = actor(demo.server.db, 'accountant')
  // An open bill of 1000 gives the receipt something to settle; its number is part of the label of
  // the amount field.
  const { billNo } = raiseBill(by, { kind: 'AR', partnerId: 2, sourceType: 'TICKET', amount: 1000 })
  await demo.signIn(page, 'admin')
  await page.goto('/fin/receipt')
  await button(page, '新增收款').click()
  await choose(page, '客户', 'C0002')
  await choose(page, '结算账户', '100201')
  // Both amounts are typed by hand and agree, so the receipt can be confirmed as soon as the
  // server works again.
  await number(page, `本次核销 ${billNo}`).fill('123.45')
  await number(page, '本次收款').fill('123.45')
  // Trouble comes in two shapes: status 500, and status 200 with the error code in the body. Both
  // must show the server's own message.
  for (const response of [
    { status: 500, json: { code: 500, msg: '系统繁忙' } },
    { json: { code: 500, msg: '服务暂不可用' } },
  ]) {
    // Set after the form is filled, so that customer, account and open bills still come from the
    // real server.
    await page.route('**/api/fin/**', (route) => route.fulfill(response))
    await button(page, '确认收款').click()
    await told(page, response.json.msg)
    // Waits for handlers that are still running, so none of them reaches into the next round.
    await page.unrouteAll({ behavior: 'wait' })
    await expect(number(page, `本次核销 ${billNo}`)).toHaveValue('123.45')
  }
  // With the routes gone the untouched form goes through, and the button disappears with it.
  await button(page, '确认收款').click()
  await expect(button(page, '确认收款')).toHaveCount(0)
})
