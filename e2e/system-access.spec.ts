/*
 * Drives the administration pages in a browser: roles and their members, tenants and their
 * packages, menus, departments and dictionaries. Each test begins as admin through the demo's own
 * sign-in; where a second account matters, it goes through the real login form. Within a test the
 * steps build on one another, since a later one works with the role, package or menu that an
 * earlier one has saved. What is checked is mostly what the page shows, and once also what the
 * demo server has stored.
 */
import type { Page } from '@playwright/test'
import { roles } from '../demo-server/access.ts'
import { demoPassword } from '../demo-server/settings.ts'
import { expect, test } from './fixtures'
import { answer, button, choose, confirm, dialog, finish, input, press, row, rowButtons } from './steps.ts'

/**
 * Matches part of a tab's name, so 成员 also finds the tab once it reads 成员（1）.
 */
const tab = (page: Page, name: string) => page.locator('main').getByRole('tab', { name })
/**
 * Clicks and so toggles: a second call for the same item takes the tick off again. The text has to
 * fit a single item of the tree, or Playwright refuses the click.
 */
const tick = (page: Page, name: string) =>
  page.getByRole('treeitem').filter({ hasText: name }).getByRole('checkbox').click()

async function signIn(page: Page, username: string, password: string) {
  await page.goto('/login')
  await page.locator('input[autocomplete=username]').fill(username)
  await page.locator('input[type=password]').fill(password)
  await page.keyboard.press('Enter')
  // Waits until the login is through; a `goto` right after the Enter could cut it off before the
  // session is there.
  await expect(page).toHaveURL(/dashboard/)
}

test('a member of a new role gets its page without the delete button, until signed out by force', async ({
  page,
  browser,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/role')

  await test.step('the role gets one page, but not its delete button', async () => {
    await page.getByRole('button', { name: '新增', exact: true }).click()
    await input(page, '角色名称').fill('套餐专员')
    await input(page, '角色标识').fill('packages')
    await button(dialog(page), '创建并分配权限').click()
    await expect(page.getByRole('heading', { name: '套餐专员' })).toBeVisible()
    await page.getByRole('tabpanel').getByLabel('搜索').fill('套餐')
    await tick(page, '租户套餐')
    // Ticking the page has brought its buttons along, so this click takes the delete button out
    // again.
    await tick(page, '删除套餐')
    await button(page, '保存').click()
    await expect(page.getByText('菜单权限已保存')).toBeVisible()
  })

  await test.step('it gets a member', async () => {
    await tab(page, '成员').click()
    await button(page, '添加成员').click()
    await dialog(page).getByLabel('搜索姓名').fill('郭辰')
    await page.keyboard.press('Enter')
    await dialog(page).getByRole('checkbox', { name: '郭辰' }).check()
    // The button counts the chosen people, so its name also proves that exactly one is ticked.
    await button(dialog(page), '确定（1）').click()
    await expect(tab(page, '成员（1）')).toBeVisible()
  })

  // A context of its own keeps the member's session apart from the admin's, and both stay signed
  // in side by side. The `baseURL` lets short addresses such as /login lead to the demo server.
  const member = await (await browser.newContext({ baseURL: demo.url, locale: 'zh-CN' })).newPage()
  await test.step('who sees just that', async () => {
    await signIn(member, 'guochen', demoPassword)
    await member.goto('/system/tenant-package')
    // A list asks for exactly these buttons, so a delete button would fail the test even if it
    // were tucked away in the row's menu.
    await expect(rowButtons(row(member, '项目服务版'))).toHaveText(['编辑'])
    await expect(member.locator('a[href="/system/tenant"], a[href="/system/role"]')).toHaveCount(0)
  })

  await test.step('the grant is in the log', async () => {
    await page.goto('/monitor/operlog')
    await press(row(page, '授权'), '详情')
    await expect(dialog(page)).toContainText(/\/system\/role\/\d+\/users/)
  })

  await test.step('a forced sign-out ends the member’s session', async () => {
    await page.goto('/monitor/online')
    await press(row(page, 'guochen'), '强退')
    await button(dialog(page), '确定').click()
    await expect(row(page, 'guochen')).toHaveCount(0)
    // The open page is loaded anew so that it has to turn to the server with the session that was
    // ended.
    await member.reload()
    await expect(member).toHaveURL(/\/login/)
  })
  await member.context().close()

  await test.step('without members the role can go', async () => {
    await page.goto('/system/role')
    // A pattern, because the role's button goes on after the name, while `button` expects a plain
    // string to reach to the end.
    await button(page, /^套餐专员/).click()
    await tab(page, '成员').click()
    await page.getByRole('checkbox', { name: '郭辰' }).check()
    await button(page, '批量移除').click()
    await button(dialog(page), '确定').click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await button(page, '删除').click()
    await confirm(page)
    // With its role gone, the page moves on to another one instead of showing an empty form.
    await expect(page.getByRole('heading', { name: '系统管理员' })).toBeVisible()
    await expect(button(page, /^套餐专员/)).toHaveCount(0)
  })
})

test('a role’s panels keep their edits and never show another role', async ({ page, demo }) => {
  // A function, so that the role is read from the store when it is asked for, after the saving,
  // and not as it was at the start.
  const sales = () => demo.server.db(roles).get(3)
  await demo.signIn(page, 'admin')
  await page.goto('/system/role')
  await expect(button(page, '删除')).toBeDisabled()
  await button(page, /^销售/).click()

  await test.step('saving one panel and switching the status leave another’s edit', async () => {
    // Left unsaved on purpose: this edit has to survive the saving of another panel and the change
    // of status below.
    await page.getByLabel('备注').fill('华东和华南')
    await tab(page, '数据权限').click()
    await page.getByRole('radio', { name: '自定义' }).check()
    await button(page, '保存').click()
    await expect(page.getByText('请至少选择一个部门')).toBeVisible()
    // The refusal above shows that no department was chosen before. This one tick ends up as three
    // stored ids, 2, 3 and 4.
    await tick(page, '销售部')
    await button(page, '保存').click()
    await expect(page.getByText('数据权限已保存')).toBeVisible()
    await page.getByRole('switch', { name: '销售' }).click()
    await button(dialog(page), '确定').click()
    await tab(page, '基本信息').click()
    // The switch has changed the status outside this panel. The panel must have taken it over, or
    // saving it further down could bring the old status back.
    await expect(page.getByRole('radio', { name: '停用' })).toBeChecked()
    // Going to another role with an unsaved edit raises a question first; declining it stays with
    // the sales role and its remark.
    await button(page, /^采购\s*purchaser/).click()
    await button(dialog(page), '继续编辑').click()
    await button(page, '保存').click()
    await expect(page.getByText('基本信息已保存')).toBeVisible()
    // Each value comes from another action: the remark from the edit kept so long, status 0 from
    // the switch, and scope 2 with its departments from the panel saved first.
    expect(sales()).toMatchObject({ remark: '华东和华南', status: 0, dataScope: 2, deptIds: [2, 3, 4] })
    await expect(button(page, '保存')).toBeDisabled()
  })

  await test.step('a role that fails to load offers nothing to save', async () => {
    // Fails once only, so that the retry gets through to the server.
    await page.route('**/api/system/role/4', (route) => route.abort(), { times: 1 })
    await button(page, /^采购\s*purchaser/).click()
    await expect(button(page, '重试')).toBeVisible()
    // Checked after the retry button has appeared; earlier, the missing save button might only
    // mean that the role is still loading.
    await expect(button(page, '保存')).toHaveCount(0)
    await button(page, '重试').click()
    await expect(page.getByLabel('角色名称', { exact: true })).toHaveValue('采购')
  })

  await test.step('a member is removed', async () => {
    await tab(page, '成员').click()
    await press(row(page, '何静'), '移除')
    await button(dialog(page), '确定').click()
    await expect(tab(page, '成员（1）')).toBeVisible()
  })
})

test('a package is put together, and a new tenant’s administrator signs in', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/tenant-package')
  await expect(row(page, '生产制造版').getByRole('button', { name: '删除' })).toBeDisabled()
  await button(page, '新增套餐').click()
  await input(page, '套餐名称').fill('入门版')
  // Not `finish`, which would wait for the dialog to go: without a menu the saving is refused and
  // the dialog stays.
  await button(dialog(page), '保存').click()
  await expect(page.getByText('请至少选择一个菜单')).toBeVisible()
  await dialog(page).getByRole('group').getByRole('checkbox', { name: '采购与销售' }).check()
  // One tick takes in the module that the chosen one depends on, and the complaint about missing
  // menus goes without another attempt to save.
  await expect(page.getByText('同时勾选了依赖的模块：仓库管理')).toBeVisible()
  await expect(page.getByText('请至少选择一个菜单')).toBeHidden()
  await finish(page)
  await expect(row(page, '入门版')).toBeVisible()

  await page.goto('/system/tenant')
  await button(page, '新增租户').click()
  await input(page, '租户名称').fill('常熟远山')
  await button(dialog(page), /^商贸流通/).click()
  await input(page, '管理员账号').fill('yuanshan')
  await input(page, '管理员密码').fill('Yuanshan1')
  await finish(page)
  await press(row(page, '常熟远山'), '编辑')
  await expect(input(page, '管理员账号')).toHaveValue('yuanshan')
  await input(page, '账号数上限').fill('5')
  await finish(page)
  // The administrator made along with the tenant already counts as one of the five accounts.
  await expect(row(page, '常熟远山')).toContainText('1 / 5')

  // Dropping the token signs the admin out in this browser, so that the login form can take the
  // new account.
  await page.evaluate(() => localStorage.removeItem('kesto_erp_token'))
  await signIn(page, 'yuanshan', 'Yuanshan1')
  await page.goto('/system/role')
  // The new tenant sees a single role, not those that the admin works with in the other tests.
  await expect(page.getByRole('group', { name: '角色' }).getByRole('button')).toHaveCount(1)
})

test('menus and departments are added and deleted, but never with what is below them', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/menu')
  await page.getByLabel('菜单名称').fill('角色权限')
  await page.keyboard.press('Enter')
  await expect(row(page, '角色权限').getByRole('button', { name: '删除' })).toBeDisabled()
  await press(row(page, '角色权限'), '新增下级')
  await expect(input(page, '排序')).toHaveValue('5')
  await input(page, '菜单名称').fill('导出角色权限')
  await input(page, '权限标识').fill('sys:role:export')
  await finish(page)
  // The search box still holds 角色权限, which is part of the new name too, so asking again keeps the
  // new row in the list.
  await page.locator('main').getByLabel('菜单名称').press('Enter')
  await press(row(page, 'sys:role:export'), '删除')
  await confirm(page)
  await expect(row(page, 'sys:role:export')).toHaveCount(0)

  await page.goto('/system/dept')
  await button(page, '更多 销售部').click()
  await page.getByRole('menuitem', { name: '新增下级部门' }).click()
  await input(page, '部门名称').fill('华北销售组')
  await finish(page)
  await page.getByRole('tree').getByText('华北销售组').click()
  await expect(page.getByText('总经办 / 销售部 / 华北销售组')).toBeVisible()
  await expect(page.getByText('该部门还没有成员').last()).toBeVisible()
  await button(page, '删除').click()
  await button(dialog(page), '确定').click()
  // After the deletion the parent department is shown in place of the one that is gone.
  await expect(page.getByRole('heading', { name: '销售部' })).toBeVisible()
  await expect(row(page, '林晓彤')).toBeVisible()
  // The employee is seen before the switch and not after it, so they belong to a department
  // further down and not to this one itself.
  await page.getByRole('switch', { name: '含下级部门' }).click()
  await expect(row(page, '林晓彤')).toHaveCount(0)
})

test('a menu that is moved and renamed keeps its address, and a department moves, but not under itself', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/menu')
  await page.getByLabel('菜单名称').fill('部门管理')
  await page.keyboard.press('Enter')
  await press(row(page, '部门管理'), '编辑')
  await input(page, '菜单名称').fill('部门与成员')
  await choose(page, '上级菜单', '人事管理')
  await finish(page)

  await page.goto('/system/dept')
  // The page still opens at /system/dept, although its menu now has another name and another
  // parent.
  await expect(page.getByRole('link', { name: '部门与成员' }).first()).toBeVisible()
  await page.getByRole('tree').getByText('销售部').click()
  await button(page, '编辑').click()
  await input(page, '上级部门').click()
  const parent = (name: string) => page.locator('.ant-select-tree-treenode').filter({ hasText: name })
  // Neither the department nor one below it can be its parent, as that would close the tree into a
  // ring.
  await expect(parent('销售部')).toBeDisabled()
  await expect(parent('华东销售组')).toBeDisabled()
  await parent('采购部').getByText('采购部').click()
  await finish(page)
  await expect(page.getByText('总经办 / 采购部 / 销售部')).toBeVisible()

  await button(page, '办理入职').click()
  await expect(page).toHaveURL(/hr\/employee/)
  // The form for a new employee comes with the department from which it was opened.
  await expect(page.locator('form:visible').last()).toContainText('销售部')
})

test('a dictionary gets an item, and a changed label shows without a reload', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/system/dict')
  // Searches first, so that the type is in the list, then presses the type itself, which opens the
  // dialog with its items.
  const openItems = async (type: string) => {
    await page.locator('main').getByLabel('字典类型').fill(type)
    await page.keyboard.press('Enter')
    await button(page, type).click()
  }

  await button(page, '新增字典').click()
  await input(page, '字典名称').fill('包装方式')
  await input(page, '字典类型').fill('pack_way')
  await finish(page)
  await openItems('pack_way')
  await button(dialog(page), '新增选项').click()
  await input(page, '标签').fill('木箱')
  await input(page, '键值').fill('wood')
  await button(dialog(page), '保存').click()
  await expect(page.getByText('以大写字母开头')).toBeVisible()
  await input(page, '键值').fill('WOOD')
  await page.getByRole('radio', { name: 'gold' }).check()
  // `answer` and not `finish`, since the dialog with the items lies below this one and stays open.
  await answer(page, '保存', '保存成功')
  await press(row(page, 'WOOD'), '删除')
  await confirm(page)
  await expect(page.getByRole('dialog')).toHaveCount(1)
  await expect(row(page, 'WOOD')).toHaveCount(0)
  await button(dialog(page), '关闭').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await openItems('sys_common_status')
  // This dictionary takes no new items and keeps its keys; only the labels can be changed.
  await expect(button(page, '新增选项')).toHaveCount(0)
  await dialog(page).getByRole('button', { name: '编辑' }).first().click()
  await expect(input(page, '键值')).toBeDisabled()
  await input(page, '标签').fill('使用中')
  await answer(page, '保存', '保存成功')
  // The list behind the dialog shows its own status with this dictionary, so the new label has to
  // appear there without a reload.
  await expect(page.locator('main .ant-table-row').first()).toContainText('使用中')
})
