/*
 * Drives the administration pages in a browser as admin and looks for the effect of a change
 * beyond the control that made it. Depending on the test, that is another part of the page, the
 * body of the request sent, or the demo server's own data and downloads. Within a test the steps
 * build on one another, so their order counts. Route handlers and listeners for requests are set
 * up before the click that sets them off.
 */
import { releases } from '../demo-server/appPackage.ts'
import { nextNo } from '../demo-server/numbers.ts'
import { expect, test } from './fixtures.ts'
import { button, confirm, dialog, finish, openTab, press, sentBy } from './steps.ts'

test.beforeEach(({ page, demo }) => demo.signIn(page, 'admin'))

test('parameters of two tabs are saved together and work at once; a refusal keeps them', async ({ page }) => {
  await page.goto('/system/config')
  await page.getByRole('textbox', { name: '系统名称' }).fill('恒信云')
  await openTab(page, '密码')
  await page.getByRole('spinbutton', { name: '最小长度' }).fill('10')

  // Only the first matching request fails, whatever its method; with the handler used up, the
  // second save goes through to the server.
  await page.route('**/api/system/config', (route) => route.fulfill({ status: 500 }), { times: 1 })
  // The number on the button counts changed parameters across the tabs: the name on the first and
  // the length on this one make 2.
  await button(page, '保存（2）').click()
  await expect(page.getByText(/500/)).toBeVisible()
  await expect(page.getByText('未保存').filter({ visible: true })).toBeVisible()

  // Nothing is filled in again after the refusal, so a body with both values shows that the failed
  // save dropped neither. The length travels as the text '10', although it was typed into a number
  // field.
  const sent = await sentBy(page, 'PUT', '/system/config', () => button(page, '保存（2）').click())
  expect(sent).toEqual({ systemName: '恒信云', passwordMinLength: '10' })
  await expect(button(page, '保存（0）')).toBeDisabled()
  // A text search does not look at what a text box holds, so the new name must appear elsewhere on
  // the page, without a reload.
  await expect(page.getByText('恒信云').first()).toBeVisible()
  await button(page, '恢复默认').click()
  await expect(page.getByRole('spinbutton', { name: '最小长度' })).toHaveValue('8')
})

test('a table rule gains a row and is sent as one text', async ({ page }) => {
  const columns = [
    { label: '上限', nullable: true },
    { label: '税率', scale: 2 },
  ]
  // Rows are parted by semicolons and cells by commas: up to 100 the rate is 0.50, and the second
  // row has an empty limit, which its nullable column allows, with a rate of 3.
  const rule = { key: 'tax', module: '人力', label: '税率表', type: 'TABLE', columns, value: '100,0.50;,3' }
  // The pattern ignores the method, so a PUT to this address gets the same answer and does not
  // reach the demo server. That is why the test compares what was sent, not what was stored.
  await page.route('**/api/system/biz-rule', (route) => route.fulfill({ json: { code: 200, data: [rule] } }))
  await page.goto('/system/biz-rule')
  await page.getByRole('spinbutton', { name: '税率 1' }).click()
  await page.getByRole('button', { name: '插入行' }).first().click()
  // The new row comes between the two old ones: "税率 2" is now its field, and the old rate of 3
  // moves to the third row. Its limit is left empty, which gives ",1.25" in the text, while 0.50
  // must keep its last zero although its field was clicked.
  await page.getByRole('spinbutton', { name: '税率 2' }).fill('1.25')
  const sent = await sentBy(page, 'PUT', '/system/biz-rule', () => button(page, '保存（1）').click())
  expect(sent).toEqual({ tax: '100,0.50;,1.25;,3' })
})

test('a code rule numbers the next document, until its default is restored', async ({ page, demo }) => {
  await page.goto('/system/code-rule')
  const row = page.getByRole('row', { name: /^采购订单/ }).first()
  await press(row, '修改')
  const prefix = page.getByRole('textbox', { name: '前缀' })
  // The letters are typed one at a time before the hyphen, because filling in the whole prefix
  // would not show where the caret goes. If it jumped to the end after the first letter, the
  // result would be C-G and not CG-.
  await prefix.fill('-')
  await prefix.press('Home')
  await prefix.pressSequentially('cg')
  await page.getByRole('combobox', { name: '日期格式' }).click()
  await page.getByTitle('不含日期').click()
  await expect(page.getByText('CG-0001')).toBeVisible()
  await expect(page.getByText(/可能产生重复的单号/)).toBeVisible()
  await button(page, '保存').click()
  await expect(row).toContainText('已修改')
  // Asks the server's numbering directly, so the rule must be in force there and not just shown in
  // the preview. Any four digits will do.
  expect(nextNo(demo.server.db, 'scm_purchase')).toMatch(/^CG-\d{4}$/)

  await press(row, '恢复默认')
  await confirm(page)
  await expect(row).not.toContainText('已修改')
})

test('a new custom field is a column of its list without a reload', async ({ page }) => {
  await page.goto('/system/custom-field')
  // Moves within the running client. A goto would load everything afresh and so hide a list that
  // still has its old columns.
  const open = (path: string) =>
    page.evaluate((to) => {
      history.pushState({}, '', to)
      // pushState fires no popstate of its own, so the event is sent by hand for the client to
      // notice the new address.
      dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    }, path)
  await button(page, '新增字段').waitFor()
  // The list is visited before the field exists, so that its columns have been loaded once; the
  // second visit then shows that saving a field renews them.
  await open('/wms/material')
  await expect(page.getByRole('columnheader', { name: '环保等级' }).first()).toBeVisible()
  await open('/system/custom-field')

  await button(page, '新增字段').click()
  const form = page.getByRole('dialog')
  await form.getByRole('combobox', { name: '业务类型' }).click()
  await page.getByTitle('物料', { exact: true }).last().click()
  await form.getByRole('textbox', { name: '字段标识' }).fill('origin')
  await form.getByRole('textbox', { name: '字段名称' }).fill('原产地')
  await form.getByRole('checkbox', { name: '列表显示' }).check()
  await button(page, '保存').click()
  await expect(page.getByRole('cell', { name: '原产地' })).toBeVisible()
  await open('/wms/material')
  await expect(page.getByRole('columnheader', { name: '原产地' }).first()).toBeVisible()
})

test('a print template is previewed, saved, given a design and restored; a label likewise', async ({
  page,
}) => {
  await page.goto('/system/print-template')
  const save = button(page, '保存')
  await expect(button(page, '放大')).toBeEnabled()
  await expect(save).toBeDisabled()

  // Listening starts before the typing, as the preview may be requested at once. It is awaited
  // before the save, so the save's own body cannot be mistaken for it.
  const previewed = page.waitForRequest((request) => Boolean(request.postData()?.includes('卖方')))
  const supplier = page.getByRole('group', { name: '供应商', exact: true })
  await supplier.getByRole('textbox').fill('卖方')
  await supplier.getByRole('button', { name: '下移' }).click()
  await previewed
  const { fields } = await sentBy(page, 'PUT', 'scm.purchaseOrder', () => save.click())
  // The order of the array is the order of the fields: moved down once, the supplier stands at
  // index 1.
  expect((fields as object[])[1]).toEqual({ label: '供应商', alias: '卖方' })
  await expect(save).toBeDisabled()

  const [design] = await Promise.all([page.waitForEvent('download'), button(page, '下载默认模板').click()])
  expect(design.suggestedFilename()).toBe('scm.purchaseOrder.jrxml')
  const file = test.info().outputPath('design.jrxml')
  await design.saveAs(file)
  // This title is not saved before the upload, which must leave it in the form.
  await page.getByRole('textbox', { name: '单据标题' }).fill('订购单')
  await page.locator('input[type=file]').setInputFiles(file)
  await expect(page.getByRole('radio', { name: '经典蓝图' })).toBeDisabled()
  await expect(page.getByRole('textbox', { name: '单据标题' })).toHaveValue('订购单')

  // Restoring must undo both changes: the saved alias and the uploaded design.
  await button(page, '恢复默认').click()
  await confirm(page)
  await expect(supplier.getByRole('textbox')).toHaveValue('')
  await expect(page.getByText('未上传，按上面的配置生成')).toBeVisible()

  await button(page, '物料标签').click()
  await page.getByRole('textbox', { name: '前缀' }).nth(1).fill('料号')
  await expect(page.getByTitle('标签预览')).toHaveAttribute('srcdoc', /料号/)
  await save.click()
  await expect(button(page, /物料标签/)).toContainText('已修改')
})

test('an office platform keeps its secret unseen, and its members are bound', async ({ page }) => {
  await page.goto('/system/im')
  await button(page, /飞书/).click()
  await page.getByRole('switch', { name: '启用飞书对接' }).click()
  await page.getByLabel('App ID').fill('cli_demo')
  await page.getByLabel('App Secret').fill('very-secret')
  // The connection can be tested only once the settings are saved. By then the secret's field is
  // empty again, so the test has to work with the stored one.
  await expect(button(page, '测试连接')).toBeDisabled()
  await button(page, '保存').click()
  await expect(page.getByLabel('App Secret')).toHaveValue('')
  await expect(page.getByLabel('App Secret')).toHaveAttribute('placeholder', '已设置，留空则不修改')
  await button(page, '测试连接').click()
  await expect(page.getByText(/连接正常/)).toBeVisible()

  await openTab(page, '成员绑定')
  await page.getByRole('button', { name: '绑定', exact: true }).first().click()
  await page.getByRole('textbox', { name: '平台成员 ID' }).fill(' ou_1 ')
  await finish(page, '确定')
  await expect(page.getByText('ou_1', { exact: true })).toBeVisible()
  await button(page, '同步通讯录').click()
  await button(dialog(page), '确定').click()
  await expect(page.getByRole('dialog', { name: '同步完成' })).toContainText(/此前已绑定\s*1/)
})

test('a published release is what the download page offers, until it is withdrawn', async ({ page }) => {
  const offered = async () => (await (await page.request.get('/downloads/release.json')).json()) as object
  const choose = (name: string, content: string) =>
    page
      .locator('input[type=file]')
      .setInputFiles({ name, mimeType: 'application/zip', buffer: Buffer.from(content) })

  await page.goto('/system/app-release')
  await button(page, '上传新版本').click()
  await choose('tavora-2.6.0.apk', 'no archive')
  await expect(page.getByText('安装包解析未通过')).toBeVisible()
  await expect(button(page, '保存草稿')).toBeDisabled()
  // The first four characters are the signature that opens a ZIP file, which the refused content
  // above lacks.
  await choose('tavora-2.6.0.apk', 'PK\x03\x04 the new app')
  await page.getByRole('textbox', { name: '更新说明' }).fill('扫码更快')
  // Two quick clicks must make one draft: with two rows for 2.6.0, the row locator below would
  // match both and fail.
  await button(page, '保存草稿').dblclick()

  const row = page.getByRole('row', { name: /2\.6\.0/ })
  await expect(row).toContainText('草稿')
  // A draft changes nothing for the public; the earlier release is offered until this one is
  // published, and again after it is withdrawn.
  expect(await offered()).toMatchObject({ versionName: '2.5.57' })
  await press(row, '发布')
  await confirm(page)
  await expect(row).toContainText('已发布')
  expect(await offered()).toMatchObject({ versionName: '2.6.0', downloadUrl: '/downloads/tavora-2.6.0.apk' })

  await press(row, '撤回')
  await confirm(page)
  await expect(row).toContainText('已撤回')
  expect(await offered()).toMatchObject({ versionName: '2.5.57' })
  // Withdrawing takes back the offer but not the file, which can still be fetched by its address.
  expect(await (await page.request.get('/downloads/tavora-2.6.0.apk')).text()).toContain('the new app')
})

test('a release whose package fails verification can be neither downloaded nor published', async ({
  page,
  demo,
}) => {
  // Changes the server's data before the page loads, as nothing in the page could. It needs a
  // withdrawn release among the demo data.
  demo.server.db(releases).rows.find(({ status }) => status === 'WITHDRAWN')!.metadataVerified = false
  await page.goto('/system/app-release')
  const row = page.getByRole('row', { name: /安装包未通过核验/ })
  await expect(row.getByRole('button', { name: '下载' })).toBeDisabled()
  await expect(row.getByRole('button', { name: '重新发布' })).toBeDisabled()
  // The counterpart: another release can still be downloaded, so the buttons above are not
  // disabled for everybody.
  await expect(
    page.getByRole('row', { name: /2\.5\.57/ }).getByRole('button', { name: '下载' }),
  ).toBeEnabled()
})
