/*
 * Walks through the cloud drive as its users do: uploading, editing, sharing, deleting and
 * restoring, with failures put in by intercepting requests in the browser. The small functions at
 * the top open a place, send or fetch a file and wait for dialogs to go, and the tests chain them
 * in an order where later steps build on files and versions left by earlier ones. A second person
 * gets a browser context of their own, while a second window of the same person shares the
 * context. A route must be in place before the click that sends its request.
 */
import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Browser, Locator, Page } from '@playwright/test'
import { readOffice } from '../demo-server/modules/cloud/officeFiles.ts'
import { CHUNK_BYTES, uploads } from '../demo-server/modules/cloud/uploads.ts'
import { expect, test } from './fixtures'
import { button, chooseSeveral, dialog, press, row } from './steps.ts'

const goTo = (page: Page, place: string) =>
  button(page.getByRole('navigation', { name: '云盘' }), place).click()
/**
 * A separate context has its own cookies and storage, so signing in there leaves the first user
 * signed in. The caller has to close the context.
 */
const newPage = async (browser: Browser, baseURL: string) =>
  (await browser.newContext({ baseURL, locale: 'zh-CN' })).newPage()

async function close(page: Page, name: string) {
  await dialog(page, name)
    .getByRole('button', { name: /关闭|Close/ })
    .click()
  // Waiting for the dialog to go keeps the next step from finding a button in one that is still
  // closing.
  await expect(dialog(page, name)).toBeHidden()
}

async function openPersonal(page: Page) {
  await page.goto('/cloud/index')
  await goTo(page, '个人文件')
  await expect(button(page, '上传文件')).toBeVisible()
}

async function upload(page: Page, name: string, buffer: Buffer) {
  // The wait begins before the click and is awaited after it, since an event fired in between
  // would be missed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, '上传文件').click()
  await (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer })
}

async function create(page: Page, kind: string, name: string) {
  await button(page, '新建').click()
  await page.getByRole('menuitem', { name: kind }).click()
  await dialog(page).getByLabel('文件名').fill(name)
  await page.keyboard.press('Enter')
}

async function downloaded(page: Page, trigger: Locator): Promise<Buffer> {
  const download = page.waitForEvent('download')
  await trigger.click()
  // `path()` resolves once the download has finished, so the bytes read are complete.
  return readFile(await (await download).path())
}

test('an upload goes on where it failed and arrives byte for byte; leaving ends another', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await openPersonal(page)
  const sent: string[] = []
  // `push` returns the new length, so the third chunk request is the one that fails. The last
  // character of the address serves as the chunk's index, which holds for up to ten chunks.
  await page.route('**/chunks/*', (route) =>
    sent.push(route.request().url().at(-1)!) === 3 ? route.abort() : route.continue(),
  )
  // Three full chunks and 5 bytes make four chunks, 0 to 3. Random content lets a swapped or
  // repeated chunk show in the comparison.
  const bytes = randomBytes(3 * CHUNK_BYTES + 5)
  await upload(page, '图纸.bin', bytes)
  await button(dialog(page), '重试').click()
  await expect(dialog(page).getByRole('status')).toHaveText('已完成')
  // Chunk 2 was cut off and is sent again after the retry. 0 and 1 are not, so the upload resumed
  // instead of starting over.
  expect(sent).toEqual(['0', '1', '2', '2', '3'])
  await close(page, '上传任务')
  expect((await downloaded(page, button(row(page, '图纸.bin'), '下载'))).equals(bytes)).toBe(true)

  // A handler that neither continues nor aborts leaves the request hanging, which keeps the next
  // upload unfinished. It takes precedence over the route registered earlier.
  await page.route('**/chunks/*', () => {})
  // A `DataTransfer` can only be made inside the page, so the event below is given a handle to it.
  const dataTransfer = await page.evaluateHandle(() => {
    const dropped = new DataTransfer()
    dropped.items.add(new File(['样品'], '样品.txt'))
    return dropped
  })
  await row(page, '图纸.bin').dispatchEvent('drop', { dataTransfer })
  // The finished upload still has its entry, so the hanging one makes two. Giving up must bring
  // the number back to 1. Polling allows for the server hearing of it later.
  await expect.poll(() => demo.server.db(uploads).size).toBe(2)
  await close(page, '上传任务')
  // Leaves by a link within the client, which gives it the chance to ask about the unfinished
  // upload.
  await page.locator('a[href="/dashboard"]:visible').first().click()
  await dialog(page)
    .getByRole('button', { name: /放 ?弃/ })
    .click()
  await expect.poll(() => demo.server.db(uploads).size).toBe(1)
})

test('a new document is confirmed, shared view-only, and a colleague is allowed to download it', async ({
  page,
  browser,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await openPersonal(page)
  await create(page, 'Word 文档', '报价说明')
  // Fails one save only. The alert comes without a press of the save button, so the editor saves
  // by itself, and the press after it gets through.
  await page.route('**/office/*/save', (route) => route.abort(), { times: 1 })
  // The angle brackets must reach the colleague as plain characters and not be taken for markup.
  await page.getByLabel('文档内容').fill('含税价 <每台> 380 元')
  await expect(dialog(page).getByRole('alert')).toContainText('保存失败')
  await button(page, '保存到云盘').click()
  await expect(page.getByText('云盘已确认保存版本 2')).toBeVisible()
  await close(page, '报价说明.docx')

  await press(row(page, '报价说明.docx'), '内部分享')
  await chooseSeveral(page, '授权对象', '何静')
  await dialog(page).getByText('报价说明.docx').click()
  await button(dialog(page), '确定').click()
  const link = await page.getByLabel('链接').inputValue()
  await close(page, '内部分享')

  const colleague = await newPage(browser, demo.url)
  await demo.signIn(colleague, 'buyer')
  await colleague.goto(link)
  await expect(colleague.getByLabel('文档内容')).toHaveValue('含税价 <每台> 380 元')
  await expect(dialog(colleague).getByRole('button', { name: /下 ?载|在线编辑/ })).toHaveCount(0)
  await colleague.goto('/cloud/index?tab=received')
  await press(row(colleague, '报价说明'), '申请权限')
  // Confirmed first without a reason, which has to be refused with a message before the filled
  // form is accepted.
  await button(dialog(colleague), '确定').click()
  await expect(colleague.getByText('请填写申请理由')).toBeVisible()
  await colleague.getByLabel('申请理由').fill('比价需要')
  await button(dialog(colleague), '确定').click()
  await expect(row(colleague, '报价说明')).toContainText('比价需要')

  // Both come by the same link: who is asked, and who is answered.
  await page.goto('/cloud/index?tab=requests')
  await press(row(page, '比价需要'), '审批权限申请')
  await button(dialog(page), '确定').click()
  await expect(row(page, '比价需要')).toContainText('已同意')
  await colleague.goto('/cloud/index?tab=requests')
  await expect(row(colleague, '比价需要')).toContainText('已同意')
  await colleague.goto('/cloud/index?tab=received')
  await button(colleague, '报价说明.docx').click()
  // A .docx file is a ZIP archive, and those start with the letters PK.
  expect(String(await downloaded(colleague, button(dialog(colleague), '下载')))).toMatch(/^PK/)
  await colleague.context().close()
})

test('a visitor unlocks a link until its code is reset', async ({ page, browser, demo }) => {
  await demo.signIn(page, 'admin')
  await openPersonal(page)
  await press(row(page, '待办事项.txt'), '创建外链')
  await button(dialog(page), '确定').click()
  const [link, code] = [
    await page.getByLabel('链接', { exact: true }).inputValue(),
    await page.locator('code').innerText(),
  ]

  const visitor = await newPage(browser, demo.url)
  // The visitor is signed in on purpose: only then is there a token that the public page could
  // wrongly send along.
  await demo.signIn(visitor, 'buyer')
  const telling: string[] = []
  // Registered after the sign-in, whose own requests would otherwise be counted. It collects
  // public requests that carry a token, and any that load the inner layout, the cloud's API or the
  // user's data. The list must still be empty at the end.
  visitor.on('request', (request) => {
    const hasToken = request.url().includes('/public/') && request.headers().authorization
    if (hasToken || /BasicLayout|\/api\/cloud|\/auth\/info/.test(request.url())) telling.push(request.url())
  })
  await visitor.goto(link)
  await visitor.getByLabel('请输入提取码').fill('wrong')
  await visitor.keyboard.press('Enter')
  await expect(visitor.getByRole('alert')).toHaveText('提取码不正确')
  // The spaces around the code stand for a careless paste and must not make it wrong.
  await visitor.getByLabel('请输入提取码').fill(` ${code} `)
  await button(visitor, '查看文件').click()
  expect(String(await downloaded(visitor, visitor.getByRole('link')))).toContain('为新同事开通账号')
  await button(visitor, '预览').click()
  await expect(dialog(visitor)).toContainText('为新同事开通账号')
  await close(visitor, '待办事项.txt')

  await page.goto('/cloud/index?tab=external')
  await press(page.locator('.ant-table-row').first(), '重置提取码')
  await button(dialog(page), '确定').click()
  await expect(page.locator('code')).not.toHaveText(code)
  // The visitor's page was unlocked with the old code and has not been reloaded. The reset must
  // end that access too.
  await button(visitor, '预览').click()
  await expect(dialog(visitor)).toContainText('链接已过期或无法访问')
  expect(telling).toEqual([])
  await visitor.context().close()
})

test('text is saved only when it was loaded whole, and a failed save keeps it', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await openPersonal(page)
  await page.route('**/content?*', (route) => route.abort(), { times: 1 })
  await press(row(page, '待办事项.txt'), '在线编辑')
  await expect(dialog(page).getByRole('alert')).toBeVisible()
  // Without its text loaded, the editor must offer no save, or an empty text could replace the
  // file.
  await expect(button(page, '保存到云盘')).toHaveCount(0)
  await button(dialog(page), '重试').click()
  const editor = dialog(page).getByRole('textbox')
  await editor.fill('检查备份')
  // Saving text sends chunks just as an upload does, so cutting off one chunk request makes the
  // save fail.
  await page.route('**/chunks/*', (route) => route.abort(), { times: 1 })
  await button(page, '保存到云盘').click()
  await expect(dialog(page).getByRole('alert')).toBeVisible()
  await expect(editor).toHaveValue('检查备份')
  // Escape with unsaved text asks first, and cancelling that question must keep both the editor
  // and the text for the next save.
  await page.keyboard.press('Escape')
  await button(dialog(page, '修改尚未确认'), '取消').click()
  await button(page, '保存到云盘').click()
  await expect(page.getByText('已保存')).toBeVisible()
  await close(page, '待办事项.txt')

  await press(row(page, '待办事项.txt'), '文件详情')
  await page.getByRole('tab', { name: '历史版本' }).click()
  await button(page, '恢复此版本').click()
  await button(dialog(page), '确定').click()
  // Restoring adds a version instead of going back: 1 is the original, 2 the edit, and 3 holds the
  // text of 1 again.
  await button(page.getByRole('listitem').filter({ hasText: '版本 3' }), '预览').click()
  await expect(dialog(page, '待办事项.txt')).toContainText('为新同事开通账号')
  await close(page, '待办事项.txt')
  await page.getByRole('tab', { name: '操作记录' }).click()
  await expect(dialog(page, '文件详情')).toContainText('恢复历史版本')
  await close(page, '文件详情')

  // These bytes are not valid UTF-8, as 0xd6 would need a continuation byte after it. Saving text
  // decoded wrongly would damage the file, so no save may be offered.
  await upload(page, '旧编码.txt', Buffer.from([0xd6, 0xd0, 0xce, 0xc4]))
  await close(page, '上传任务')
  await press(row(page, '旧编码.txt'), '在线编辑')
  await expect(dialog(page)).toContainText('不是 UTF-8')
  await expect(button(page, '保存到云盘')).toHaveCount(0)
})

test('what failed to load shows nothing of what was there before', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await openPersonal(page)
  await press(row(page, '待办事项.txt'), '文件详情')
  await page.getByLabel('继承上级权限').uncheck()
  await button(page, '添加授权').click()
  await chooseSeveral(page, '授权对象', '何静')
  await button(page, '保存').click()
  await expect(page.getByText('已保存')).toBeVisible()
  await close(page, '文件详情')

  // Set only after one file's permissions were loaded and saved, so there is something that could
  // wrongly remain when the next file's fail.
  await page.route(/permissions|category=trash|tab=external/, (route) => route.abort())
  await press(row(page, '信息化预算'), '文件详情')
  await expect(button(dialog(page), '重试')).toBeVisible()
  await expect(button(page, '保存')).toHaveCount(0)
  await close(page, '文件详情')

  await goTo(page, '回收站')
  await expect(button(page, '重试')).toBeVisible()
  await expect(button(page, '彻底删除')).toHaveCount(0)
  await goTo(page, '分享管理')
  // The internal links do load and show this button. That gives its absence among the external
  // links, which fail, a meaning.
  await expect(button(page, '撤销')).toBeVisible()
  await page.getByText('外部链接').click()
  await expect(button(page, '重试')).toBeVisible()
  await expect(button(page, '撤销')).toHaveCount(0)
})

test('files go into a new space, through the recycle bin and back', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/cloud/index')
  await button(page, '新建空间').click()
  await page.getByLabel('空间名称').fill('信息部')
  await page.getByLabel('空间容量').fill('1.5')
  await button(page, '保存').click()
  await expect(page.getByText('已用 0 B / 1.5 GB')).toBeVisible()
  await create(page, '新建文件夹', '归档')
  await press(row(page, '归档'), '重命名')
  await dialog(page).getByLabel('文件名').fill('历年归档')
  await button(dialog(page), '确定').click()
  await expect(row(page, '历年归档')).toBeVisible()

  await goTo(page, '最近使用')
  await page.getByLabel('选择 待办事项.txt').check()
  await page.getByLabel('选择 温控器产品介绍.pptx').check()
  await button(page, '复制').click()
  await dialog(page).getByLabel('选择空间').click()
  await page.locator('.ant-select-item-option', { hasText: '信息部' }).click()
  await button(dialog(page), '历年归档').click()
  await button(dialog(page), '确定').click()
  await expect(page.getByText('操作成功')).toBeVisible()
  await goTo(page, '信息部')
  await button(page, '历年归档').click()
  // The response is awaited alongside the press, so the star is stored before the file goes to the
  // recycle bin.
  await Promise.all([page.waitForResponse('**/star'), press(row(page, '待办事项.txt'), '收藏')])
  await press(row(page, '待办事项.txt'), '移入回收站')
  await button(dialog(page), '确定').click()
  await expect(row(page, '待办事项.txt')).toHaveCount(0)
  await goTo(page, '回收站')
  await press(row(page, '待办事项.txt'), '恢复')
  await button(dialog(page), '确定').click()
  // The row leaves the bin once the restore is done. The star set before the deletion must then
  // still be there.
  await expect(row(page, '待办事项.txt')).toHaveCount(0)
  await goTo(page, '收藏')
  await expect(row(page, '待办事项.txt')).toContainText('公司文件')

  await goTo(page, '信息部')
  await button(page, '空间设置').click()
  await expect(page.getByRole('combobox', { name: '转让负责人' })).toBeVisible()
  await button(page, '删除空间').click()
  await button(dialog(page, '将此空间'), '确定').click()
  await expect(page.getByRole('heading', { name: '公司资料' })).toBeVisible()
  await goTo(page, '回收站')
  // A deleted space lies in the recycle bin as a row of its own, and is gone for good only after
  // this step.
  await press(row(page, '信息部'), '彻底删除')
  await button(dialog(page), '确定').click()
  await expect(row(page, '信息部')).toHaveCount(0)

  await goTo(page, '项目协作')
  await page.getByLabel('选择 周例会纪要.docx').check()
  // An enabled move shows that the selection has registered. The disabled button below then comes
  // from the rights to this file, not from an empty selection.
  await expect(button(page, '移动')).toBeEnabled()
  await expect(button(page, '移入回收站')).toBeDisabled()
})

test('slides that met a newer version are downloaded for recovery before the session ends', async ({
  page,
  context,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await openPersonal(page)
  await create(page, 'PowerPoint 演示', '年会')
  await page.getByLabel('幻灯片 1').fill('开场')
  await button(page, '添加幻灯片').click()
  await expect(page.getByLabel('幻灯片 2')).toBeFocused()
  await page.getByLabel('幻灯片 2').fill('颁奖')
  // The first version with both slides must be stored before the second window opens the file.
  await expect(page.getByText('云盘已确认保存版本')).toBeVisible()

  const other = await context.newPage()
  await openPersonal(other)
  await press(row(other, '年会.pptx'), '在线编辑')
  await expect(other.getByLabel('幻灯片 2')).toHaveValue('颁奖')
  await other.getByLabel('幻灯片 2').fill('抽奖')
  await expect(other.getByText('云盘已确认保存版本')).toBeVisible()
  await other.close()

  // This window still builds on the version from before the other one saved, so its own save has
  // to be refused.
  await page.getByLabel('幻灯片 2').fill('晚宴')
  await expect(page.getByText('文件已有更新的版本')).toBeVisible()
  const copy = await downloaded(page, button(page, '下载恢复副本'))
  // Read with the server's own reader: the copy must hold this window's text on slide 2, not the
  // one that the other window saved.
  expect(readOffice('pptx', copy)).toEqual([['开场'], ['晚宴']])
  await button(page, '结束本次会话').click()
  await button(dialog(page, '请先下载恢复副本'), '确定').click()
  await expect(page.getByLabel('幻灯片 1')).toHaveCount(0)
  await expect(button(page, '保存到云盘')).toBeDisabled()
  await close(page, '年会.pptx')
  await button(page, '年会.pptx').click()
  // Reopened, the file has the other window's text, so the refused save overwrote nothing.
  await expect(page.getByLabel('幻灯片 2')).toHaveValue('抽奖')
})

test('a recording that fails to load says so and plays after a retry', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/cloud/index')
  await goTo(page, '公司资料')
  await button(page, '产品资料').click()
  await page.route('**/cloud/media/*', (route) => route.fulfill({ status: 503 }))
  await button(page, '按键提示音.wav').click()
  await expect(dialog(page).getByRole('alert')).toContainText('预览失败')
  // The route would answer the retry with 503 as well, so it has to go first.
  await page.unroute('**/cloud/media/*')
  await button(dialog(page), '重试').click()
  // A `readyState` of 0 means that the element has no data about the media. Any other value shows
  // that at least its metadata arrived.
  await expect(page.locator('audio')).not.toHaveJSProperty('readyState', 0)
})
