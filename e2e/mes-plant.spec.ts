import type { Page } from '@playwright/test'
import { expect, test } from './fixtures'
import { press } from './steps'

const field = (page: Page, name: string) => page.getByRole('dialog').getByLabel(name, { exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text })
const options = (page: Page) => page.locator('.ant-select-item-option:visible')
const act = (page: Page, text: string, name: string) => press(row(page, text), name)

async function confirm(page: Page, name = /保 存|确 定|删 除/) {
  await page.getByRole('dialog').getByRole('button', { name }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

async function choose(page: Page, name: string, text: string) {
  await field(page, name).fill(text)
  await options(page).filter({ hasText: text }).first().click()
}

test('a new machine breaks down, is repaired, and its stops show in the OEE', async ({ page, demo }) => {
  await demo.signIn(page, 'dengjun')

  await test.step('the work centre works on Saturdays too', async () => {
    await page.goto('/mes/work-center')
    await button(page, '新增工作中心').click()
    await field(page, '编码').fill('COAT')
    await field(page, '名称').fill('三防涂覆线')
    await button(page, '采用').click()
    await expect(field(page, '人工费率')).not.toHaveValue('0')
    await field(page, '每日工时').fill('7.5')
    await field(page, '资源数').fill('3')
    await page.getByRole('checkbox', { name: '周六' }).check()
    await expect(page.getByText('产能为 22.5 小时')).toBeVisible()
    await confirm(page)
    await expect(row(page, 'COAT')).toContainText('周五、周六')
  })

  await test.step('the machine has never been maintained', async () => {
    await page.goto('/mes/equipment')
    await button(page, '新增设备').click()
    await field(page, '设备编码').fill('COAT-01')
    await field(page, '设备名称').fill('选择性涂覆机')
    await choose(page, '工作中心', 'COAT')
    await field(page, '保养周期').fill('30')
    await confirm(page)
    await expect(row(page, 'COAT-01')).toContainText('今天到期')
  })

  await test.step('the repair is raised from its row, started and finished', async () => {
    await act(page, 'COAT-01', '维修保养')
    await field(page, '故障现象').fill('喷头堵塞')
    await confirm(page)
    await expect(row(page, 'SMT-01')).toHaveCount(0)
    await act(page, '喷头堵塞', '开始')
    await confirm(page)
    await act(page, '喷头堵塞', '完成')
    await button(page, '保 存').click()
    await expect(page.getByText('请填写处理结果')).toBeVisible()
    await field(page, '处理结果').fill('更换喷头')
    await field(page, '费用').fill('320')
    await confirm(page)
    await expect(row(page, '喷头堵塞')).toContainText('费用 ¥320.00')
  })

  await test.step('a stop by hand counts, and only that one can be changed', async () => {
    await page.goto('/mes/oee')
    await page.getByRole('tab', { name: '停机记录' }).click()
    await expect(row(page, '喷头堵塞')).toContainText('自动记录')
    await button(page, '登记停机').click()
    await choose(page, '设备', 'AIR-01')
    await confirm(page)
    await act(page, 'AIR-01', '编辑')
    await field(page, '说明').fill('跳闸')
    await confirm(page)
    await expect(row(page, '跳闸')).toContainText('1 h')

    await page.getByRole('tab', { name: '设备综合效率' }).click()
    await button(page, 'AIR-01').click()
    await expect(page.getByRole('region', { name: 'AIR-01' })).toContainText('设备故障')
    await button(page, '返回').click()
    await page.getByRole('tab', { name: '停机记录' }).click()
    await act(page, '跳闸', '删除')
    await confirm(page)
    await expect(row(page, '跳闸')).toHaveCount(0)
  })
})

test('a fixture is registered, issued, returned, repaired and scrapped', async ({ page, demo }) => {
  await demo.signIn(page, 'dengjun')
  await page.goto('/mes/mold')
  await button(page, '新增工装').click()
  await field(page, '编码').fill('FX-009')
  await field(page, '名称').fill('点胶治具')
  await field(page, '设计寿命').fill('1000')
  await field(page, '已用模次').fill('333')
  await confirm(page)
  await expect(row(page, 'FX-009')).toContainText('33.3%')

  await act(page, 'FX-009', '领用')
  await field(page, '生产工单').click()
  await options(page).first().click()
  await choose(page, '安装设备', 'ASM-01')
  await confirm(page)
  await expect(row(page, 'FX-009')).toContainText('· 自动锁螺丝机')

  await act(page, 'FX-009', '查看')
  const detail = page.getByRole('region', { name: 'FX-009' })
  await detail.getByRole('button', { name: '归 还' }).click()
  await field(page, '存放位置').fill('工装架 B-01')
  await confirm(page)
  await detail.getByRole('button', { name: '编 辑' }).click()
  await choose(page, '适用产品', '楼宇物联网关')
  await field(page, '名称').click()
  await confirm(page)
  await expect(detail).toContainText('工装架 B-01')
  await expect(detail).toContainText('楼宇物联网关')
  for (const name of ['送 修', '修 复', '报 废']) {
    await detail.getByRole('button', { name }).click()
    await confirm(page)
  }
  await expect(detail.getByRole('row').filter({ hasText: '邓军' })).toHaveCount(5)
  await expect(detail.getByRole('button', { name: '编 辑' })).toHaveCount(0)
  await detail.getByRole('button', { name: '删 除' }).click()
  await confirm(page)
  await expect(row(page, 'FX-009')).toHaveCount(0)
})
