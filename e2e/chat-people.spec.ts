// What the client switches off, on the kit's own page: contacts, QR codes, favourites, places and screenshots.
import type { Locator, Page } from '@playwright/test'
import { toBuffer } from 'qrcode'
import { chat } from '../demo-server/modules/system/chat.ts'
import { openChatHost } from './chatHost'
import { expect, test } from './fixtures'
import { MARKUP, plantMarkup, watchMarkup } from './markup.ts'

/**
 * The exact flag counts for strings only; Playwright ignores it for a regular expression, so
 * patterns anchor themselves where that matters.
 */
const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })
const toast = (page: Page) => page.locator('.osl-action-toast')
/**
 * The name must be the whole text of an element inside the row, so a preview that merely mentions
 * the person doesn't match.
 */
const conversation = (page: Page, name: string) =>
  page.locator('.osl-conversation').filter({ has: page.getByText(name, { exact: true }) })

/**
 * Clicks the buttons one after another. Each click waits until its button can be used, so one call
 * can walk through several panels, and it fails at the first name that doesn't turn up.
 */
async function press(within: Page | Locator, ...names: (string | RegExp)[]) {
  for (const name of names) await button(within, name).click()
}

/**
 * Opens the chat afresh as the given user, so a second call on the same page changes who is using
 * it. The locator returned is looked up anew at each use.
 */
async function openContacts(page: Page, user: string) {
  await openChatHost(page, user)
  await page.getByText('通讯录', { exact: true }).click()
  return page.locator('.osl-contacts')
}

test('a friend is named, starred, blocked and found again by her QR code', async ({ page, demo }) => {
  // Both the planted text and the watcher must be in place before the chat is opened. The text has
  // to show up literally in the request that the admin reads further down.
  plantMarkup(demo.server.db(chat).state.friendRequests)
  await watchMarkup(page)
  let contacts = await openContacts(page, 'hr')
  await press(contacts, '添加好友')
  // The picture of her code is kept in memory and goes into the admin's scanner at the end of the
  // test.
  const code = await contacts.getByRole('img', { name: '我的个人二维码' }).screenshot()

  contacts = await openContacts(page, 'admin')
  await press(contacts, /^新的好友/)
  await expect(contacts).toContainText(`供应商门户的使用。${MARKUP}`)
  await press(contacts, '接受')
  await expect(contacts).toContainText('暂无好友申请')
  await press(contacts, '返回通讯录菜单', /^我的好友/, '查看 邱岚', '好友设置', '备注与描述')
  await contacts.getByLabel('备注').fill('人事邱姐')
  await press(contacts, '保存')
  // After saving, the focus must land on the heading of the panel that comes back.
  await expect(contacts.getByRole('heading', { name: '好友资料' })).toBeFocused()
  await press(contacts, '好友设置')
  await contacts.getByRole('switch').click()
  // Waits until the star has taken effect before she is blocked, as a later step looks for her
  // among the starred friends.
  await expect(contacts.getByRole('switch')).toBeChecked()
  await press(contacts, '加入黑名单', '确认拉黑')
  // The other friend shows that the list has loaded. Only then does her absence mean that the
  // block worked.
  await expect(button(contacts, '查看 陆远')).toBeVisible()
  await expect(button(contacts, '查看 人事邱姐')).toBeHidden()
  await press(contacts, '返回通讯录菜单', /^黑名单/, '解除黑名单')
  await expect(contacts).toContainText('暂无黑名单')
  // The star and the new name must both outlast the blocking. She is then deleted as a friend, so
  // that the scan below can send her a request.
  await press(contacts, '返回通讯录菜单', /^标星好友/, '人事邱姐', '好友设置', '删除好友', '确认删除')
  await expect(button(contacts, '查看 陆远')).toBeVisible()

  await press(contacts, '返回通讯录菜单', '扫一扫')
  // The image is given to the file input directly, so no camera and no file on disk is needed.
  await contacts
    .locator('[type=file]')
    .setInputFiles({ name: 'code.png', mimeType: 'image/png', buffer: code })
  await expect(contacts).toContainText('账号：hr')
  await press(contacts, '发送好友申请')
  await expect(toast(page)).toHaveText('好友申请已发送')
})

test('a group is joined by its QR code', async ({ page, demo }) => {
  const group = [...demo.server.db(chat).state.groups.values()].find(({ name }) => name === '订单交付协调')!
  // This code is built from the invite token that the server holds, not taken from a screenshot as
  // in the test above.
  const buffer = await toBuffer(JSON.stringify({ type: 2, content: group.inviteToken }))
  const contacts = await openContacts(page, 'hr')
  await press(contacts, '扫一扫')
  await contacts.locator('[type=file]').setInputFiles({ name: 'code.png', mimeType: 'image/png', buffer })
  // The size is read while hr is still outside, so it is the number of members before joining.
  await expect(contacts).toContainText(`${group.members.size} 位成员`)
  await press(page, '加入群聊', '群详情')
  await expect(page.getByRole('dialog')).toContainText(group.name)
})

// One group goes through its whole life here, and the order matters: confirmation of invitations
// is switched on before the ownership is given away, because the former owner's own invitation
// must then wait for the new owner.
test('a group is founded, governed and handed over', async ({ page }) => {
  const contacts = await openContacts(page, 'admin')
  await press(contacts, /^我的群组/, '发起群聊')
  for (const name of ['陆远', '何静', '余红']) await contacts.getByRole('checkbox', { name }).check()
  await press(page, '创建群聊', '群详情')
  // The panel is found by its name at each use, so the same locator still serves after the page
  // has been opened again for another user.
  const panel = page.getByRole('dialog', { name: '群聊详情与管理' })

  await press(panel, /^群资料/)
  await panel.getByLabel('群聊名称').fill('年审筹备')
  await press(panel, '保存', '返回群详情', /^群公告/, '编辑群公告')
  await panel.getByLabel('群公告').fill('周五前交齐资料')
  await press(panel, '保存')
  // The announcement must also arrive as the newest line of the conversation.
  await expect(page.locator('.osl-virtual-row').last()).toContainText('周五前交齐资料')

  await press(panel, '返回群详情', /^群成员/, '管理陆远')
  await panel.getByRole('menuitem', { name: '设为管理员' }).click()
  await press(panel, '管理余红')
  await panel.getByRole('menuitem', { name: '移出群聊' }).click()
  await press(panel, '移出')
  // The founder and three colleagues make four; with one removed, three are left. This also holds
  // back the next step until the removal is done.
  await expect(panel).toContainText('3 位成员')
  await press(panel, '管理何静')
  await panel.getByRole('menuitem', { name: '设置禁言' }).click()
  await press(panel, '确认禁言')
  // The time was not chosen, so this is the length offered by default, read right after it began.
  await expect(panel).toContainText('已禁言 · 剩余 60 分钟')
  await press(panel, '解除')
  await panel.getByRole('switch', { name: /群聊邀请确认/ }).click()
  await press(panel, '转让群主')
  await press(panel.locator('.osl-group-member', { hasText: '陆远' }), '转让')
  // The confirmation is a dialog inside the panel, and its button has the same label as the one in
  // the member's row.
  await press(panel.getByRole('dialog'), '转让')

  await press(panel, /^群成员 3/, '邀请成员')
  await panel.getByRole('checkbox', { name: '邱岚' }).check()
  await press(panel, '邀请成员')
  // The first attempt has no reason and must be refused before a request is made of it.
  await expect(panel.getByRole('alert')).toHaveText('请填写邀请理由')
  await panel.getByLabel('邀请说明').fill('负责人事资料')
  await press(panel, '邀请成员')
  await expect(toast(page)).toHaveText('邀请成功，等待审核')
  // The admin can leave now that the group has a new owner. The invitation has to stay pending all
  // the same.
  await press(panel, '返回群详情', '退出群聊', '退出')
  await expect(panel).toBeHidden()

  // The same page now belongs to the new owner, who decides on the request.
  await openChatHost(page, 'luyuan')
  await conversation(page, '年审筹备').click()
  await press(page, /1 条入群申请待处理/)
  await expect(panel).toContainText('负责人事资料')
  await press(panel, '同意')
  // With the only request dealt with, the notice must go.
  await expect(button(page, /条入群申请待处理/)).toBeHidden()
  await press(panel, '返回群详情', '解散群聊', '解散')
  await expect(panel).toBeHidden()
})

test('a place is sent and kept as a favourite, and a part of the screen is copied', async ({ page }) => {
  // The location is longitude first, then latitude; the link to the map further down is checked in
  // the same order.
  const lake = { name: '西湖', address: '杭州市龙井路 1 号', location: '120.148,30.242' }
  // Every request to the map service gets this one place as its answer. The header is needed
  // because the page asks from another origin and the browser would otherwise withhold the reply.
  await page.route('https://*.geovisearth.com/**', (route) =>
    route.fulfill({
      json: { code: 200, data: { rows: [lake] } },
      headers: { 'access-control-allow-origin': '*' },
    }),
  )
  // An init script runs before the page's own scripts, so it has to be registered before the chat
  // is opened.
  await page.addInitScript(() => {
    navigator.mediaDevices.getDisplayMedia = async () => {
      // A canvas of known size plays the shared screen, which avoids the browser's picker and
      // makes the size of the cutting predictable.
      const screen = Object.assign(document.createElement('canvas'), { width: 4000, height: 1000 })
      screen.getContext('2d')!.fillRect(0, 0, 4000, 1000)
      return screen.captureStream()
    }
    // The copied image is decoded and its size put into the page's title, where the test can read
    // it.
    navigator.clipboard.write = async ([item]) => {
      const { width, height } = await createImageBitmap(await item.getType('image/png'))
      document.title = `${width}x${height}`
    }
  })
  await openChatHost(page, 'admin', { geovis: 'token' })
  await conversation(page, '陆远').click()

  await press(page, '添加附件')
  await page.getByRole('menuitem', { name: '位置' }).click()
  await page.getByRole('option', { name: /西湖/ }).click()
  await press(page.getByRole('dialog', { name: '发送位置' }), '发送')
  const map = page.getByRole('img', { name: /^西湖地图/ })
  await map.click()
  await press(page, '导航')
  // The link writes six decimals, so 120.148 becomes 120.148000, and %2C is the encoded comma.
  await expect(page.getByRole('link', { name: '高德地图' })).toHaveAttribute(
    'href',
    /120\.148000%2C30\.242000/,
  )
  // The first Escape closes only the choice of maps and gives the focus back to its button. The
  // second one closes the map itself.
  await page.keyboard.press('Escape')
  await expect(button(page, '导航')).toBeFocused()
  await page.keyboard.press('Escape')

  await map.click({ button: 'right' })
  await page.getByText('收藏', { exact: true }).click()
  await expect(toast(page)).toHaveText('已收藏')
  await press(page, '我的收藏', '位置 西湖')
  await expect(page.getByRole('dialog', { name: '预览西湖' })).toContainText(lake.address)
  await press(page, '关闭预览')
  await press(page.locator('.osl-favorite-row', { hasText: '西湖' }), '取消收藏')
  await expect(button(page, '位置 西湖')).toBeHidden()
  await press(page, '关闭', '截图')

  const shown = (await page.getByRole('img', { name: '待裁剪的屏幕画面' }).boundingBox())!
  // The drag goes from the middle of the picture to the corner of the window. The selection has to
  // stop at the picture's edge, which leaves its upper left quarter.
  await page.mouse.move(shown.x + shown.width / 2, shown.y + shown.height / 2)
  await page.mouse.down()
  await page.mouse.move(0, 0)
  await page.mouse.up()
  await press(page, '复制选区')
  // Half of 4000 by 1000 is 2000 by 500. The pattern allows 1990 to 2009 and 490 to 509, since the
  // picture is shown scaled and the mouse moves in whole pixels.
  await expect(page).toHaveTitle(/^(199\d|200\d)x(49\d|50\d)$/)
  await expect(toast(page)).toHaveText('截图已复制到剪贴板，可粘贴使用')
})
