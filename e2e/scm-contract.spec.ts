// Covers: contract-sign
import type { Page } from '@playwright/test'
import { purchaseContracts } from '../demo-server/modules/scm/contracts.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures'
import { filledBy, scribble } from './signing.ts'
import { button, choose, chooseSeveral, confirm, dialog, finish, pick, press, row, top } from './steps.ts'

/**
 * Needs a signed-in buyer and leaves the page on the awarded tender. The result is a draft
 * purchase contract, which the caller finds in the contract list by the tender's title.
 */
async function awardTenderToContract(page: Page, title: string) {
  await page.goto('/scm/tender')
  await button(page, '新建招标').click()
  await top(page).getByLabel('招标主题').fill(title)
  await chooseSeveral(page, '邀请供应商', 'S0001', 'S0010')
  await choose(page, '物料', 'MCU-001')
  await top(page).getByLabel('数量').fill('1000')
  await button(top(page), '保存').click()
  await press(row(page, title), '查看')
  await button(top(page), '编辑').click()
  await top(page).getByLabel('招标要求').fill('原厂包装')
  await button(top(page), '保存').click()
  await expect(top(page).getByRole('cell', { name: '原厂包装' })).toBeVisible()
  await button(top(page), '发布').click()
  await finish(page, '确定')

  // Checked before each bid, so bid opening stays disabled with no bids and with one. Once both
  // invited suppliers have a bid, the click after the loop can go through.
  for (const [supplier, price] of Object.entries({ 恒芯: '19', 芯源: '18.5' })) {
    await expect(button(top(page), '开标')).toBeDisabled()
    await button(top(page), '代录投标').click()
    await pick(page, '投标供应商', supplier)
    await dialog(page).getByLabel('含税单价').fill(price)
    await finish(page)
  }
  await button(top(page), '开标').click()
  await finish(page, '确定')
  await button(top(page), '定标').click()
  // The dialog proposes the cheaper bid unprompted: 1000 × 18.5 = 18,500, against 19,000 for the
  // other.
  await expect(dialog(page).getByTitle('深圳芯源微电子有限公司（¥18,500.00）')).toBeVisible()
  await finish(page, '确定')
  await expect(top(page).getByText(/采购合同 PC\d+ 还是草稿/)).toBeVisible()
}

test('a contract is written by hand', async ({ page, demo }) => {
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/contract')
  await button(page, '新增合同').click()
  await top(page).getByLabel('合同名称').fill('芯片供货合同')
  await pick(page, '供应商', '')
  await top(page).getByLabel('合同条款').fill('<b>按期交货</b>')
  await choose(page, '物料', 'MCU-001')
  await top(page).getByLabel('合同单价（含税）').fill('18.5')
  await button(top(page), '保存草稿').click()
  await press(row(page, '芯片供货合同'), '查看')
  // The terms must appear as typed, tags included. Were they rendered as HTML, the angle brackets
  // would be gone and this text would not be found.
  await expect(top(page).getByText('<b>按期交货</b>')).toBeVisible()
})

test('a tender is awarded to a contract, which both sides sign', async ({ page, demo, browser }) => {
  const { db } = demo.server
  await demo.signIn(page, 'buyer')
  await awardTenderToContract(page, '芯片供货招标')

  await page.goto('/scm/contract')
  await press(row(page, '芯片供货招标'), '查看')
  await expect(top(page).getByText('¥18,500.00').first()).toBeVisible()
  await button(top(page), '提交采购合同').click()
  await button(dialog(page), '确定').click()
  await expect(page.getByText('已提交审批')).toBeVisible()
  approveFully(db, db(purchaseContracts).rows.at(-1)!)

  // The approval happened directly in the server's data, so the open page has to load again before
  // it offers signing.
  await page.reload()
  await button(top(page), '我方签署').click()
  await button(dialog(page), '预览待签合同').click()
  await expect(dialog(page).getByRole('img', { name: '第 1 页' })).toBeVisible()
  await button(dialog(page), '关闭').click()
  // A bare click on the pad draws no stroke, so the form must still ask for a signature.
  await dialog(page).getByRole('img', { name: '手写签名' }).click()
  await button(dialog(page), '签署并生成链接').click()
  await expect(dialog(page).getByText('请完成手写签名')).toBeVisible()
  await scribble(page, dialog(page).getByRole('img', { name: '手写签名' }))
  // The second press comes right behind the first, and the dialog must still end with one code and
  // one link.
  await button(dialog(page), '签署并生成链接').dblclick()
  await expect(page.getByRole('img', { name: '合同签署二维码' })).toBeVisible()
  const link = await page.getByRole('textbox', { name: '对方签署链接' }).inputValue()
  await button(dialog(page), '关闭').click()

  // Somebody else is signed in on the supplier's phone, which must not matter.
  const phone = await browser.newPage({ viewport: { width: 360, height: 740 }, locale: 'zh-CN' })
  await demo.signIn(phone, 'admin')
  const signingHeaders: string[] = []
  // Listening has to start before the page opens, or its first API requests would be missed. The
  // header names collected here prove at the end that the supplier's page did not send the
  // signed-in user's authorization.
  phone.on(
    'request',
    (request) => request.url().includes('/api/') && signingHeaders.push(...Object.keys(request.headers())),
  )
  await phone.goto(link)
  await phone.getByLabel('签署人姓名').fill('王磊')
  await button(phone, '全屏签字').click()
  await scribble(phone, phone.getByRole('dialog').getByRole('img', { name: '手写签名' }))
  // Escape with a drawing on the full-screen pad must ask first. Going on keeps the strokes, which
  // the finish button then hands to the pad on the page.
  await phone.keyboard.press('Escape')
  await button(phone, '继续编辑').click()
  await button(phone, '完成签名').click()
  await expect.poll(() => filledBy(phone.getByRole('img', { name: '手写签名' }).first())).toBeGreaterThan(0.5)
  await button(phone, '确认签署本合同').click()
  await expect(phone.getByText('请阅读并确认签署声明')).toBeVisible()
  await phone.getByRole('checkbox').check()
  await button(phone, '确认签署本合同').dblclick()
  await expect(phone.getByText('合同签署已完成')).toBeVisible()
  expect(signingHeaders).not.toContain('authorization')
  await phone.close()

  // The buyer's page is not reloaded here: it has to notice the other side's signature by itself,
  // within 20 seconds.
  await expect(button(top(page), '关闭合同')).toBeVisible({ timeout: 20_000 })
  await button(top(page), '签署记录').click()
  await button(dialog(page), '已签合同').click()
  const address = await page.getByRole('link', { name: '下载合同 PDF' }).getAttribute('href')
  const file = await page.evaluate(async (url) => (await fetch(url!)).text(), address)
  // A picture with transparency refers to a soft mask in a PDF, so two references mean that both
  // drawn signatures are in the file.
  expect(file.match(/\/SMask \d/g)).toHaveLength(2)

  await page.reload()
  await button(top(page), '关闭合同').click()
  await dialog(page).getByRole('textbox').fill('改由框架合同供货')
  await button(dialog(page), '确定').click()
  await expect(top(page).getByText('改由框架合同供货')).toBeVisible()
})

test('a template is copied, edited beside its preview, saved and deleted', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/contract-template')
  await expect(page.getByLabel('合同标题')).toBeDisabled()
  await button(page, '复制模板').click()
  await page.getByRole('dialog').getByLabel('模板名称').press('Enter')

  const title = page.getByLabel('合同标题')
  await title.fill('供货合同 {{oops')
  await expect(page.getByText('请补全必填项并修正变量后预览')).toBeVisible()
  await title.fill('供货合同')
  // The variable goes in at the cursor, here the start of the title. The typing that follows names
  // no field, so it lands right only if the button gives the focus back, with the cursor behind
  // the inserted variable.
  await title.press('Home')
  await button(page, '对方单位').click()
  await page.keyboard.type('的')
  await expect(title).toHaveValue('{{partnerName}}的供货合同')
  await expect(button(page, '下载 PDF')).toBeEnabled()

  // A double press must save one template: 4 in the list, and 3 again after the deletion.
  await button(page, '保存').dblclick()
  await expect(page.getByText('4 个模板')).toBeVisible()
  await button(page, '删除').click()
  await confirm(page)
  await expect(page.getByText('3 个模板')).toBeVisible()
})
