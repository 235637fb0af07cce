/*
 * Walks through the AI pages in a browser while reading and resetting the demo server's tables
 * directly. The first test is one long journey whose steps build on each other: the material saved
 * from recognised text is the duplicate that cleansing later disables, and the token count read
 * early on is compared at the end. The second asks a question that the user has no right to have
 * answered.
 */
import { readFile } from 'node:fs/promises'
import { aiSettings } from '../demo-server/modules/ai/config.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { expect, test } from './fixtures.ts'
import { button, press } from './steps.ts'

test('AI is switched on, reads a material, finds its duplicate, answers and reports', async ({
  page,
  demo,
}) => {
  test.setTimeout(180_000)
  const { db } = demo.server
  // Starts from AI switched off and without a key, which is what brings up the button leading to
  // the settings.
  Object.assign(db(aiSettings), { enabled: false, apiKey: '' })
  await demo.signIn(page, 'admin')
  await page.goto('/ai/chat')
  await button(page, '前往 AI 设置').click()
  await page.getByRole('switch', { name: /^启用 AI/ }).click()
  await button(page, '我已了解，启用').click()
  await page.getByLabel('API Key').fill('sk-a-long-secret-1234')
  // Leaving with unsaved input has to ask first. Choosing to go on editing keeps the key for the
  // connection test.
  await page.evaluate(() => history.back())
  await button(page, '继续编辑').click()
  await button(page, '测试连接').click()
  await expect(page.getByText('连接成功')).toBeVisible()
  await button(page, '保存').click()
  await expect(page.getByLabel('API Key')).toHaveAttribute('placeholder', /\*1234/)
  // Once saved, the key may show only its last four characters; the rest must be neither in the
  // markup nor in the browser's storage.
  expect(
    await page.evaluate(() => document.body.innerHTML + JSON.stringify([localStorage, sessionStorage])),
  ).not.toContain('long-secret')
  // Strips all but the digits, so 1,234 is read as 1234. It works only while the settings page is
  // open.
  const used = async () => Number((await page.getByText('已用 tokens').innerText()).replace(/\D/g, ''))
  const before = await used()

  // Copies name and specification from an existing material, so that saving them under another
  // code makes a true duplicate.
  const { name, spec } = db(materials).rows.find(({ code }) => code === 'MOT-001')!
  await page.goto('/ai/extract')
  await page.getByRole('textbox').fill(`物料名称：${name}\n规格型号：${spec}\n单位：台`)
  await button(page, '开始识别').click()
  await page.getByRole('radio', { name: /^物料/ }).check()
  await button(page, '按此识别').click()
  await page.getByRole('button', { name: /^填入/ }).click()
  await expect(page.getByText(/内容由 AI 识别填入/)).toBeVisible()
  await page.locator('.ai-warn input').first().fill('MOT-900')
  await button(page, '保存').click()
  await expect(page.getByText('保存成功')).toBeVisible()

  await page.goto('/ai/cleanse')
  await button(page, '开始清洗').click()
  await expect(page.getByRole('button', { name: /^物料 已完成/ })).toBeVisible()
  await press(page.getByRole('row', { name: /MOT-900/ }), '停用')
  await button(page.getByRole('dialog'), '确定').click()
  await expect(page.getByText('已应用 1 条')).toBeVisible()
  // The new material was added last, so the last row tells whether the right one of the pair was
  // disabled.
  expect(db(materials).rows.at(-1)).toMatchObject({ code: 'MOT-900', status: 0 })
  await page.getByRole('tab', { name: /规范与补全/ }).click()
  await page.getByRole('checkbox', { name: '全选本页' }).check()
  await button(page, '批量应用').click()
  await button(page.getByRole('dialog'), '确定').click()
  await expect(page.getByRole('cell', { name: /→/ })).toHaveCount(0)

  await page.goto('/ai/chat')
  const composer = page.getByRole('textbox')
  await composer.fill('MCU-001 的库存还有多少？')
  // While an input method is composing, Enter only picks a candidate. The text must still be there
  // afterwards; the plain Enter below sends it.
  await composer.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  await expect(composer).not.toBeEmpty()
  await composer.press('Enter')
  await expect(page.getByText(/消耗 \d+ tokens/)).toBeVisible()
  await composer.fill('销售、采购、应收和应付怎么样？')
  await composer.press('Enter')
  // Waits until part of the answer is on the page, so that stopping interrupts one that is under
  // way.
  await page.getByRole('heading', { name: '销售订单' }).waitFor()
  await button(page, '停止').click()
  await expect(page.getByText('已停止回答')).toBeVisible()
  await page.reload()
  await page.getByRole('button', { name: /^MCU-001 的库存/ }).click()
  await expect(page.getByText(/演示服务器没有模型/)).toHaveCount(1)
  await page.getByText('查询过程（1 步）').click()
  await page.getByRole('button', { name: '查看数据' }).first().click()
  await expect(page.getByRole('columnheader', { name: '物料编码' }).first()).toBeVisible()

  await page.goto('/ai/report')
  await button(page, '生成报告').click()
  await button(page.getByRole('dialog'), '生成报告').click()
  await expect(page.getByText('正在生成报告')).toBeVisible()
  // The wait for the download starts before the click, or a quick download could be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), button(page, '下载').click()])
  expect(await readFile(await file.path(), 'utf8')).toMatch(/^# 经营周报 [\s\S]+## 销售订单/)
  await page.getByText('数据快照').click()
  await expect(page.getByText(/query_stock/)).toBeVisible()

  await page.goto('/ai/settings')
  expect(await used()).toBeGreaterThan(before)
})

test('the assistant reads nothing that its user may not', async ({ page, demo }) => {
  await demo.signIn(page, 'renxue')
  await page.goto('/ai/chat')
  await page.getByRole('button', { name: '有哪些逾期的应收款？' }).click()
  await expect(page.getByText('您没有查看「逾期应收」的权限')).toBeVisible()
  // The refusal is already visible here, so a table with the data would have arrived as well.
  await expect(page.getByRole('table')).toHaveCount(0)
})
