// Two people at the same record: what one of them sees when the other was faster.
import type { Browser, Page } from '@playwright/test'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { expect, test, type Demo } from './fixtures.ts'
import { button, colleagues, confirm, dialog, number, press, row, sees, told } from './steps.ts'

/** A draft order, of whose last line both change something. */
async function meetAtDraft(browser: Browser, demo: Demo) {
  const at = colleagues(browser, demo)
  const { id, orderNo } = demo.server.db(orders.purchase).rows.find(({ status }) => status === 'DRAFT')!
  // Reads the order afresh at every call, so a test can compare it before and after a save.
  const stored = () => demo.server.db(orders.purchase).get(id)
  const address = `/scm/purchase?id=${id}`

  async function edit(page: Page) {
    await page.goto('/scm/purchase?status=DRAFT')
    await press(row(page, orderNo), '编辑')
    // An empty quantity means that the order has not reached the form yet; what is typed before
    // then could be overwritten by it.
    await expect(number(page, '数量')).not.toHaveValue('')
  }
  async function savePrice(page: Page, price: string) {
    // Opens the order anew, so this save starts from its present state and is the one that goes
    // through.
    await edit(page)
    await number(page, '含税单价').fill(price)
    await button(page, '保存草稿').click()
    await told(page, '保存成功')
  }
  return { mine: await at('admin'), theirs: await at('buyer'), address, stored, edit, savePrice }
}

test('an order is approved only by who has seen its present price', async ({ browser, demo }) => {
  const { mine, theirs, address, stored, savePrice } = await meetAtDraft(browser, demo)
  await mine.goto(address)
  // The old price must be on the screen before the colleague saves, or there would be nothing
  // outdated to approve.
  await expect(button(mine, '审核订单')).toBeVisible()
  await savePrice(theirs, '88')
  await button(mine, '审核订单').click()
  await sees(mine, '刚刚被他人修改')
  await sees(mine, '每箱 ¥87')
  // The first click brings the new price and no question, and the order stays a draft. Only the
  // second click, made with that price in view, leads to the confirmation.
  await expect(dialog(mine)).toHaveCount(0)
  expect(stored().status).toBe('DRAFT')
  await button(mine, '审核订单').click()
  await confirm(mine)
  expect(stored().status).not.toBe('DRAFT')
})

test('who has changed the same line as somebody else decides whose counts', async ({ browser, demo }) => {
  const { mine, theirs, stored, edit, savePrice } = await meetAtDraft(browser, demo)
  const qty = () => stored().items.at(-1)!.qty
  const before = qty()
  // This form is opened before the colleague saves and so holds the older order. The other way
  // round there would be no conflict.
  await edit(mine)
  await savePrice(theirs, '77')
  await number(mine, '数量').fill('33')
  await button(mine, '保存草稿').click()
  await sees(mine, '您修改的 明细')
  // The refused save must not have stored the 33.
  expect(qty()).toBe(before)

  await button(mine, '采用对方的修改').click()
  await expect(number(mine, '含税单价')).toHaveValue(/^77/)
  // Taking over the colleague's line gives up one's own changes to it, so the quantity is typed
  // again, now beside the price of 77.
  await number(mine, '数量').fill('33')
  await button(mine, '保存草稿').click()
  await told(mine, '保存成功')
  expect(qty()).not.toBe(before)
})

test('the later save keeps what only somebody else has changed', async ({ browser, demo }) => {
  const { mine, theirs, stored, edit, savePrice } = await meetAtDraft(browser, demo)
  await edit(mine)
  await savePrice(theirs, '77')
  // Here the two changes do not overlap: the remark is mine, the price theirs. The first save
  // stops to show the merged form, and the second stores both.
  await mine.getByPlaceholder('选填').fill('周五前到货')
  await button(mine, '保存草稿').click()
  await sees(mine, '明细 刚刚被他人修改')
  await expect(number(mine, '含税单价')).toHaveValue(/^77/)
  await expect(mine.getByPlaceholder('选填')).toHaveValue('周五前到货')
  await button(mine, '保存草稿').click()
  await told(mine, '保存成功')
  expect(stored()).toMatchObject({ remark: '周五前到货' })
  expect(stored().items.at(-1)!.price).toBeLessThan(2)
})

test('the question goes once a colleague has said yes to it, and the order shows what a colleague has done', async ({
  browser,
  demo,
}) => {
  const { mine, theirs, address } = await meetAtDraft(browser, demo)
  // Both have the question open before either answers it.
  for (const page of [mine, theirs]) {
    await page.goto(address)
    await button(page, '审核订单').click()
    await sees(page, '审核订单？')
  }
  await confirm(theirs)
  // Waits until the colleague's approval has taken effect; otherwise the second answer might
  // arrive first.
  await expect(button(theirs, '审核订单')).toHaveCount(0)
  // The last button of the box is the one that agrees. The late yes must not approve again, but
  // bring the order up to date, without its approval button.
  await mine.locator('.ant-modal-confirm-btns button').last().click()
  await sees(mine, '刚刚被他人修改')
  await expect(dialog(mine)).toHaveCount(0)
  await expect(button(mine, '审核订单')).toHaveCount(0)
})

test('a setting that somebody else has changed, too, is named before it is saved', async ({
  browser,
  demo,
}) => {
  const at = colleagues(browser, demo)
  // The same account in two separate sessions: the conflict depends on what a page had loaded, not
  // on who is signed in.
  const [mine, theirs] = [await at('admin'), await browser.newPage({ baseURL: demo.url })]
  await demo.signIn(theirs, 'admin')
  const systemName = (page: Page) => page.getByRole('textbox', { name: '系统名称' })
  await mine.goto('/system/config')
  await systemName(mine).fill('甲')
  await theirs.goto('/system/config')
  await systemName(theirs).fill('乙')
  await button(theirs, '保存（1）').click()
  await told(theirs, '已保存')
  // This page was loaded before 乙 was stored, so its save must stop and name the setting instead
  // of overwriting it with 甲.
  await button(mine, '保存（1）').click()
  await sees(mine, '您修改的 系统名称')
  await button(mine, '采用对方的修改').click()
  await expect(systemName(mine)).toHaveValue('乙')
})
