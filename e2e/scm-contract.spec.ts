// Covers: contract-sign
import type { Page } from '@playwright/test'
import { purchaseContracts } from '../demo-server/modules/scm/contracts.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures'
import { scribble } from './signing.ts'
import { press } from './steps.ts'

const choose = (page: Page, text: string) =>
  page.locator('.ant-select-dropdown:visible .ant-select-item-option', { hasText: text }).first().click()

async function awardTenderToContract(page: Page, title: string) {
  const top = page.locator('.sub-page:not([inert])')
  const dialog = page.getByRole('dialog').last()
  async function confirm(name = '确 定') {
    await dialog.getByRole('button', { name }).click()
    await expect(dialog).toBeHidden()
  }
  await page.goto('/scm/tender')
  await page.getByRole('button', { name: '新建招标' }).click()
  await top.getByLabel('招标主题').fill(title)
  for (const code of ['S0001', 'S0010']) {
    await top.getByLabel('邀请供应商').fill(code)
    await choose(page, code)
  }
  await page.keyboard.press('Escape')
  await top.getByRole('combobox', { name: '物料' }).fill('MCU-001')
  await choose(page, 'MCU-001')
  await top.getByLabel('数量').fill('1000')
  await top.getByRole('button', { name: '保 存' }).click()
  await press(page.getByRole('row', { name: title }), '查看')
  await top.getByRole('button', { name: '编 辑' }).click()
  await top.getByLabel('招标要求').fill('原厂包装')
  await top.getByRole('button', { name: '保 存' }).click()
  await expect(top.getByRole('cell', { name: '原厂包装' })).toBeVisible()
  await top.getByRole('button', { name: '发 布' }).click()
  await confirm()

  for (const [supplier, price] of Object.entries({ 恒芯: '19', 芯源: '18.5' })) {
    await expect(top.getByRole('button', { name: '开 标' })).toBeDisabled()
    await top.getByRole('button', { name: '代录投标' }).click()
    await dialog.getByLabel('投标供应商').click()
    await choose(page, supplier)
    await dialog.getByLabel('含税单价').fill(price)
    await confirm('保 存')
  }
  await top.getByRole('button', { name: '开 标' }).click()
  await confirm()
  await top.getByRole('button', { name: '定 标' }).click()
  await expect(dialog.getByTitle('深圳芯源微电子有限公司（¥18,500.00）')).toBeVisible()
  await confirm()
  await expect(top.getByText(/采购合同 PC/)).toBeVisible()
}

test('a contract is written by hand', async ({ page, demo }) => {
  const top = page.locator('.sub-page:not([inert])')
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/contract')
  await page.getByRole('button', { name: '新增合同' }).click()
  await top.getByLabel('合同名称').fill('芯片供货合同')
  await top.getByLabel('供应商').click()
  await choose(page, '')
  await top.getByLabel('合同条款').fill('<b>按期交货</b>')
  await top.getByRole('combobox', { name: '物料' }).click()
  await page.keyboard.type('MCU-001')
  await choose(page, 'MCU-001')
  await top.getByLabel('合同单价（含税）').fill('18.5')
  await top.getByRole('button', { name: '保存草稿' }).click()
  await press(page.getByRole('row', { name: '芯片供货合同' }), '查看')
  await expect(top.getByText('<b>按期交货</b>')).toBeVisible()
})

test('a tender is awarded to a contract, which both sides sign', async ({ page, demo, browser }) => {
  const { db } = demo.server
  const top = page.locator('.sub-page:not([inert])')
  const dialog = page.getByRole('dialog').last()
  await demo.signIn(page, 'buyer')
  await awardTenderToContract(page, '芯片供货招标')

  await page.goto('/scm/contract')
  await press(page.getByRole('row', { name: '芯片供货招标' }), '查看')
  await expect(top.getByText('¥18,500.00').first()).toBeVisible()
  await top.getByRole('button', { name: '提交采购合同' }).click()
  await dialog.getByRole('button', { name: '确 定' }).click()
  await expect(page.getByText('已提交审批')).toBeVisible()
  approveFully(db, db(purchaseContracts).rows.at(-1)!)

  await page.reload()
  await top.getByRole('button', { name: '我方签署', exact: true }).click()
  await dialog.getByRole('button', { name: '预览待签合同' }).click()
  await expect(dialog.getByRole('img', { name: '第 1 页' })).toBeVisible()
  await dialog.getByRole('button', { name: '关闭' }).click()
  await dialog.getByRole('img', { name: '手写签名' }).click()
  await dialog.getByRole('button', { name: '签署并生成链接' }).click()
  await expect(dialog.getByText('请完成手写签名')).toBeVisible()
  await scribble(page, dialog.getByRole('img', { name: '手写签名' }))
  await dialog.getByRole('button', { name: '签署并生成链接' }).dblclick()
  await expect(page.getByRole('img', { name: '合同签署二维码' })).toBeVisible()
  const link = await page.getByRole('textbox', { name: '对方签署链接' }).inputValue()
  await dialog.getByRole('button', { name: '关闭' }).click()

  // Somebody else is signed in on the supplier's phone, which must not matter.
  const phone = await browser.newPage({ viewport: { width: 360, height: 740 }, locale: 'zh-CN' })
  await demo.signIn(phone, 'admin')
  const signingHeaders: string[] = []
  phone.on(
    'request',
    (request) => request.url().includes('/api/') && signingHeaders.push(...Object.keys(request.headers())),
  )
  await phone.goto(link)
  await phone.getByLabel('签署人姓名').fill('王磊')
  await phone.getByRole('button', { name: '全屏签字' }).click()
  await scribble(phone, phone.getByRole('dialog').getByRole('img', { name: '手写签名' }))
  await phone.keyboard.press('Escape')
  await phone.getByRole('button', { name: '继续编辑' }).click()
  await phone.getByRole('button', { name: '完成签名' }).click()
  await phone.getByRole('button', { name: '确认签署本合同' }).click()
  await expect(phone.getByText('请阅读并确认签署声明')).toBeVisible()
  await phone.getByRole('checkbox').check()
  await phone.getByRole('button', { name: '确认签署本合同' }).dblclick()
  await expect(phone.getByText('合同签署已完成')).toBeVisible()
  expect(signingHeaders).not.toContain('authorization')
  await phone.close()

  await expect(top.getByRole('button', { name: '关闭合同' })).toBeVisible({ timeout: 20_000 })
  await top.getByRole('button', { name: '签署记录' }).click()
  await dialog.getByRole('button', { name: '已签合同' }).click()
  const address = await page.getByRole('link', { name: '下载合同 PDF' }).getAttribute('href')
  const file = await page.evaluate(async (url) => (await fetch(url!)).text(), address)
  expect(file.match(/\/SMask \d/g)).toHaveLength(2)

  await page.reload()
  await top.getByRole('button', { name: '关闭合同' }).click()
  await dialog.getByRole('textbox').fill('改由框架合同供货')
  await dialog.getByRole('button', { name: '确 定' }).click()
  await expect(top.getByText('改由框架合同供货')).toBeVisible()
})

test('a template is copied, edited beside its preview, saved and deleted', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/contract-template')
  await expect(page.getByLabel('合同标题')).toBeDisabled()
  await page.getByRole('button', { name: '复制模板' }).click()
  await page.getByRole('dialog').getByLabel('模板名称').press('Enter')

  const title = page.getByLabel('合同标题')
  await title.fill('供货合同 {{oops')
  await expect(page.getByText('请补全必填项并修正变量后预览')).toBeVisible()
  await title.fill('供货合同')
  await title.press('Home')
  await page.getByRole('button', { name: '对方单位' }).click()
  await page.keyboard.type('的')
  await expect(title).toHaveValue('{{partnerName}}的供货合同')
  await expect(page.getByRole('button', { name: '下载 PDF' })).toBeEnabled()

  await page.getByRole('button', { name: '保 存' }).dblclick()
  await expect(page.getByText('4 个模板')).toBeVisible()
  await page.getByRole('button', { name: '删 除' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '删 除' }).click()
  await expect(page.getByText('3 个模板')).toBeVisible()
})
