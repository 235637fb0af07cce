/*
 * Runs the master data pages in a browser: a material from its creation until it is disabled, and
 * warehouses with their locations. Forms are first sent with something wrong, to see that the
 * refusal is shown and that the input survives it, and then corrected and saved. Results are read
 * from the page, and for some changes from the demo server's database too. The steps of the
 * material test depend on each other, since they work on the same CUR-100, while the warehouse
 * tests each sign in and start afresh.
 */
import type { Page } from '@playwright/test'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures'
import { button, dialog, input, press, row, sees } from './steps.ts'

/** What a hand-held scanner does in the field that has the focus. */
async function scan(page: Page, code: string) {
  // The keys go to the page and not to a certain field, so the caller has to set the focus first.
  await page.keyboard.type(code)
  await page.keyboard.press('Enter')
}

test('a new material gets a pack and two variants, is found by its barcode, labelled and disabled', async ({
  page,
  demo,
}) => {
  // Searches the database anew at each call, so it shows the state after the latest save. It gives
  // undefined while the code does not exist.
  const materialOf = (code: string) => demo.server.db(materials).rows.find((row) => row.code === code)
  await demo.signIn(page, 'admin')
  await page.goto('/wms/material')

  await test.step('a code that is taken is refused, and nothing typed is lost', async () => {
    await button(page, '新增物料').click()
    // GTW-300 is taken. After the refusal only the code is replaced, so the name, unit and price
    // found in the database are those typed before it.
    await page.getByLabel('物料编码').fill('GTW-300')
    await page.getByLabel('物料名称').fill('智能窗帘电机')
    await page.getByLabel('计量单位').fill('台')
    await page.getByLabel('条码').fill('6900000000017')
    await page.getByLabel('零售价').fill('368.5')
    await button(page, '保存').click()
    await expect(page.getByText('物料编码已存在')).toBeVisible()
    await page.getByLabel('物料编码').fill('CUR-100')
    await button(page, '保存').click()
    await expect(page.getByText('保存成功')).toBeVisible()
    expect(materialOf('CUR-100')).toMatchObject({ name: '智能窗帘电机', unit: '台', retailPrice: 368.5 })
  })

  // Its variants stand above it.
  const material = page.getByRole('row', { name: 'CUR-100' }).last()
  await test.step('the second unit has a barcode of its own', async () => {
    await press(material, '单位')
    await button(page, '添加辅助单位').click()
    await input(page, '辅助单位').fill('箱')
    // One 箱 holds 12 of the base unit 台.
    await input(page, '换算率').fill('12')
    await input(page, '条码').fill('6900000000123')
    await button(page, '保存').click()
    // The dialog closes only after a successful save, so its absence is the sign to go on.
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  await test.step('a picker finds it by the barcode of the pack', async () => {
    // Another material is edited here, and CUR-100 is to become its substitute.
    await press(row(page, 'SKP-GD'), '编辑')
    await button(page, '添加替代料').click()
    const picker = page.getByRole('row').getByRole('combobox')
    await picker.focus()
    // This is the barcode of the box and not that of the material, yet the picker has to arrive at
    // the material.
    await scan(page, '6900000000123')
    await expect(page.getByRole('region').getByText('CUR-100 智能窗帘电机')).toBeVisible()
    // The picker gives up the focus once the scan has chosen something.
    await expect(picker).not.toBeFocused()
    await button(page, '保存').click()
    await expect(page.getByRole('button', { name: '添加替代料' })).toHaveCount(0)
  })

  await test.step('two colours make two variants', async () => {
    await press(material, '多规格')
    await page.getByRole('dialog').getByRole('combobox').click()
    await page.getByTitle('颜色').click()
    // Closes the list of attributes so that the colours can be ticked.
    await page.keyboard.press('Escape')
    await page.getByLabel('白', { exact: true }).check()
    await page.getByLabel('灰', { exact: true }).check()
    // Each ticked colour gives one variant, so two colours announce 2.
    await expect(page.getByRole('dialog').getByText('将新增 2 个 SKU')).toBeVisible()
    await button(page, '生成 SKU').click()
    await button(dialog(page), '确定').click()
    await expect(page.getByRole('dialog').getByRole('cell', { name: 'CUR-100-GY' })).toBeVisible()
    await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
    // The variant takes over the unit of its material, and its code is that of the material with
    // an ending for the colour.
    expect(materialOf('CUR-100-WH')).toMatchObject({ unit: '台', variantText: '白' })
  })

  await test.step('its label carries the barcode', async () => {
    // The 1 on the print button is the number of ticked rows.
    await material.getByRole('checkbox').check()
    await button(page, '打印标签 (1)').click()
    // The preview is a document of its own inside a frame, which locators of the page do not reach
    // into.
    const label = page.frameLocator('iframe[title=标签预览]')
    await expect(label.getByText('智能窗帘电机')).toBeVisible()
    await expect(label.getByText('6900000000017')).toBeVisible()
    await button(page, '打印').click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  await test.step('it is disabled', async () => {
    // The switch only asks; the material is disabled once the dialog is confirmed, and its status
    // becomes 0.
    await material.getByRole('switch').click()
    await button(dialog(page), '确定').click()
    await expect(material.getByRole('switch')).not.toBeChecked()
    expect(materialOf('CUR-100')!.status).toBe(0)
  })
})

test('sets up a consignment warehouse with its first location', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/warehouse')
  await button(page, '新增仓库').click()
  await input(page, '仓库编码').fill('WH02')
  await input(page, '仓库名称').fill('南京安居寄售仓')
  await input(page, '仓库类型').click()
  await page.getByTitle('寄售发出仓').click()
  // A consignment warehouse needs a partner, so this save is refused. The code WH02 is taken too,
  // but that is only reported once the partner is filled in.
  await button(page, '保存').click()
  await expect(page.getByText('请选择寄售仓的往来单位')).toBeVisible()

  await input(page, '寄售客户').fill('安居')
  await page.getByTitle(/南京安居智能家居有限公司/).click()
  await button(page, '保存').click()
  await expect(page.getByText('编码已存在')).toBeVisible()
  // The refusal leaves the form open with its content, so a new code is enough.
  await expect(input(page, '仓库名称')).toHaveValue('南京安居寄售仓')

  await input(page, '仓库编码').fill('WH07')
  // The keyboard saves the form as the button does.
  await page.keyboard.press('Control+Enter')
  await expect(row(page, 'WH07')).toContainText('C0002 南京安居智能家居有限公司')

  await press(row(page, 'WH07'), '库位')
  // The link from the warehouse opens its locations already filtered, and a new warehouse has
  // none.
  await sees(page, '没有符合条件的记录，当前筛选：仓库')
  await button(page, '新增库位').click()
  // The filter carries over into the form, so the warehouse need not be chosen again.
  await expect(page.getByRole('dialog').getByTitle('南京安居寄售仓（WH07）')).toBeVisible()
  await input(page, '库位编码').fill('A-01')
  await button(page, '保存').click()
  // The type was not filled in; 存储位 is what the form starts with.
  await expect(row(page, 'A-01')).toContainText('存储位')
  // Without the filter the locations of other warehouses are back.
  await button(page, '重置').click()
  await expect(row(page, '苏州原料仓')).toBeVisible()
})

test('keeps a warehouse that still holds stock', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/warehouse')
  await press(row(page, 'WH01'), '删除')
  await button(dialog(page), '删除').click()
  await expect(page.getByText('仓库「苏州原料仓」还有库存，不能删除')).toBeVisible()
  await expect(row(page, 'WH01')).toBeVisible()
  // The row has to be there in the database as well, since the page alone might just not have been
  // refreshed.
  expect(demo.server.db(warehouses).find(1)).toBeDefined()
})

test('chooses a warehouse by scanner and by keyboard alone', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/location')
  const picker = page.getByRole('combobox', { name: '仓库' })
  await picker.focus()
  // A full code followed by Enter is what a scanner sends, and it must choose without a click.
  await page.keyboard.type('WH04')
  await page.keyboard.press('Enter')
  await expect(row(page, '待退货')).toBeVisible()
  await expect(page.getByText('共 2 条').last()).toBeVisible()

  await picker.focus()
  // Here a part of the name is enough, and the new choice takes the place of WH04.
  await page.keyboard.type('线边')
  await page.keyboard.press('Enter')
  await expect(row(page, '装配线 1 排 1 层')).toBeVisible()
})
