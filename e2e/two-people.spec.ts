// Two people at the same record: what one of them sees when the other was faster.
import type { Page } from '@playwright/test'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { expect, test } from './fixtures.ts'
import { button, colleagues, confirm, number, press, row, sees, told } from './steps.ts'

/** A draft order that both can open. */
async function openDraft(page: Page, orderNo: string): Promise<void> {
  await page.goto('/scm/purchase?status=DRAFT')
  await press(row(page, orderNo), '编辑')
  await expect(number(page, '数量')).not.toHaveValue('')
}

async function savePrice(page: Page, orderNo: string, price: string): Promise<void> {
  await openDraft(page, orderNo)
  await number(page, '含税单价').fill(price)
  await button(page, '保存草稿').click()
  await told(page, '保存成功')
}

test('an order is approved as it was seen, saved without undoing a colleague, and never left behind', async ({
  browser,
  demo,
}) => {
  const at = colleagues(browser, demo)
  const [mine, theirs] = [await at('admin'), await at('buyer')]
  const drafts = demo.server.db(orders.purchase).rows.filter(({ status }) => status === 'DRAFT')
  const { id, orderNo } = drafts[0]!
  const stored = () => demo.server.db(orders.purchase).get(id)
  const line = () => stored().items.at(-1)!
  const { qty } = line()

  // Both have the form open; the later save tells what it would undo.
  await openDraft(mine, orderNo)
  await savePrice(theirs, orderNo, '77')
  await number(mine, '数量').fill('33')
  await button(mine, '保存草稿').click()
  await sees(mine, '这条记录已被同事修改')
  await sees(mine, '明细')
  expect(line().qty).toBe(qty)
  await button(mine, '重新载入').click()
  await expect(number(mine, '含税单价')).toHaveValue(/^77/)
  await number(mine, '数量').fill('33')
  await button(mine, '保存草稿').click()
  await told(mine, '保存成功')
  expect(line().qty).not.toBe(qty)

  // The detail is open while the colleague changes the price.
  await savePrice(theirs, orderNo, '88')
  await button(mine, '审核订单').click()
  await sees(mine, '同事刚刚修改过')
  await sees(mine, '每箱 ¥87')
  expect(stored().status).toBe('DRAFT')

  // The colleague is faster; the question goes, and the detail shows what is true now.
  await theirs.goto(`/scm/purchase?id=${id}`)
  await button(theirs, '审核订单').click()
  await confirm(theirs)
  await expect.poll(() => stored().status).not.toBe('DRAFT')
  await confirm(mine)
  await expect(button(mine, '审核订单')).toHaveCount(0)
})
