/**
 * What people do on every page. Each step waits for what it needs and for nothing more.
 *
 *     await button(page, '新增仓库').click()
 *     await input(page, '编码').fill('WH09') // in a dialog; `field` and `number` are anywhere
 *     await choose(page, '负责人', '赵国强') // types to find it; `pick` takes what is offered
 *     await enterDate(page, '启用日期', day())
 *     await finish(page) // saves, and the dialog is gone
 *     await press(row(page, 'WH09'), '删除') // wherever the row has that button
 *     await confirm(page)
 *     await told(page, '已删除')
 */
import type { Browser, Locator, Page, Request } from '@playwright/test'
import readXlsxFile from 'read-excel-file/node'
import writeXlsxFile from 'write-excel-file/node'
import { expect, type Demo } from './fixtures.ts'

/** The kit puts a blank between the two characters of a short name, and an icon may stand before it. */
export function button(within: Page | Locator, name: string | RegExp): Locator {
  if (typeof name === 'string') {
    const characters = [...name].map((each) => each.replace(/[()?+*.]/, '\\$&'))
    name = new RegExp(`(^|\\s)${characters.join('\\s?')}$`)
  }
  return within.getByRole('button', { name }).last()
}
/** The dialog on top. */
export const dialog = (page: Page, name?: string) => page.getByRole('dialog', { name }).last()
/** The form or detail that lies on top. */
export const top = (page: Page) => page.locator('.sub-page:not([inert])')
export const field = (within: Page | Locator, name: string) => within.getByRole('textbox', { name }).last()
export const number = (within: Page | Locator, name: string) =>
  within.getByRole('spinbutton', { name }).last()
/** Any input of the dialog on top, by its whole label. */
export const input = (page: Page, name: string) => dialog(page).getByLabel(name, { exact: true })
/** A row that has been unfolded has a second one below it, which holds others. */
export const row = (page: Page, name: string | RegExp) =>
  page.getByRole('row', { name }).and(page.locator(':not(.ant-table-expanded-row)')).first()

/** The first row with cells: a table's headings, and their names for screen readers, stand in rows before it. */
export const firstRow = (within: Page | Locator) =>
  within
    .getByRole('row')
    .filter({ has: ('page' in within ? within.page() : within).getByRole('cell') })
    .first()

/** A row's buttons, also those that its menu has taken in: only so can it be told that one is missing. */
export const rowButtons = (within: Locator, hasText?: string) =>
  within.locator('.row-actions button:not(.more-actions)', { hasText })

/** Presses a row's button, which stands in the row's menu where the table has no room for it. */
export async function press(within: Locator, name: string): Promise<void> {
  const more = within.getByRole('button', { name: '更多', exact: true })
  // It may leave for the menu meanwhile, when a column turns out to need the room.
  await expect(async () => {
    await button(within, name).or(more).first().waitFor()
    if (await button(within, name).count()) return button(within, name).click({ timeout: 5000 })
    await more.click({ timeout: 5000 })
    await within.getByRole('menuitem', { name }).click({ timeout: 5000 })
  }).toPass({ timeout: 60_000 })
}

export const openTab = (within: Page | Locator, name: string) => within.getByRole('tab', { name }).click()

/** Types into a select and takes what it finds. */
export const choose = (page: Page, name: string, text: string) => chooseIn(selectOf(page, name), text)
export async function chooseIn(select: Locator, text: string): Promise<void> {
  await select.fill(text)
  await take(select.page(), text)
}

/** Opens a select and takes what it offers. */
export const pick = (page: Page, name: string, text: string) => pickIn(selectOf(page, name), text)
export async function pickIn(select: Locator, text: string): Promise<void> {
  await select.click()
  await take(select.page(), text)
}

/** In a select that takes several, and so stays open until it is left. */
export async function chooseSeveral(page: Page, name: string, ...texts: string[]): Promise<void> {
  for (const text of texts) {
    await selectOf(page, name).fill(text)
    await options(page).filter({ hasText: text }).first().click()
  }
  await selectOf(page, name).blur()
  await expect(options(page)).toHaveCount(0)
}

/** What the open select offers in its list or tree. */
export const options = (page: Page) =>
  page.locator('.ant-select-item-option:visible, .ant-select-tree-title:visible')

const selectOf = (page: Page, name: string) => page.getByRole('combobox', { name }).last()

/** The next select's options must not be mistaken for those that are still closing. */
async function take(page: Page, text: string): Promise<void> {
  await options(page).filter({ hasText: text }).first().click()
  await expect(options(page)).toHaveCount(0)
}

/** A date, a month or a time. */
export const enterDate = (page: Page, name: string, date: string) => enterDateIn(field(page, name), date)
export async function enterDateIn(input: Locator, date: string): Promise<void> {
  await input.click()
  await input.fill(date)
  await input.press('Enter')
}

/** Says yes to a question. */
export async function confirm(page: Page): Promise<void> {
  const buttons = page.locator('.ant-modal-confirm-btns:visible button')
  await buttons.last().click()
  await expect(buttons).toHaveCount(0)
}

/** Closes the dialog on top by one of its buttons, and no other is open. */
export async function finish(page: Page, name = '保存'): Promise<void> {
  await button(dialog(page), name).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

/** Closes the dialog on top by one of its buttons and is told the outcome. Another may lie below or follow. */
export async function answer(page: Page, name: string, outcome: string): Promise<void> {
  const pressed = await button(dialog(page), name).elementHandle()
  await pressed!.click()
  // The message may have gone by the time that a busy machine has closed the dialog.
  await Promise.all([told(page, outcome), pressed!.waitForElementState('hidden')])
}

/** A question comes without what the server won't tell besides, and says what couldn't be read; then it is declined. */
export async function asksWithout(page: Page, name: string, requests: string | RegExp, failures: string[]) {
  for (const status of [403, 500]) {
    await page.route(requests, (route) => route.fulfill({ status }))
    await button(page, name).click()
    await expect(dialog(page)).toBeVisible()
    await expect(dialog(page).getByText('加载失败')).toHaveText(status === 403 ? [] : failures)
    await expect(page.locator('.ant-message-notice')).toHaveCount(0)
    await button(dialog(page), '取消').click()
    await page.unroute(requests)
  }
}

/** On the page of the periods; whoever closes one says that they have read what it still lacks. */
export async function closeMonth(page: Page, monthText: string): Promise<void> {
  await press(row(page, monthText), '结账')
  const lacks = dialog(page).getByRole('checkbox')
  const close = button(dialog(page), '结账')
  await expect(async () => {
    if (await lacks.count()) await lacks.check({ timeout: 2000 })
    await expect(close).toBeEnabled({ timeout: 2000 })
  }).toPass()
  await answer(page, '结账', '结账成功')
}

export const told = (page: Page, text: string) =>
  expect(page.locator('.ant-message').getByText(text).last()).toBeVisible()

export const sees = (page: Page, text: string) => expect(page.getByText(text).last()).toBeVisible()

/** What arrives with the request that an action sends. */
export async function sentBy(page: Page, method: string, path: string, act: () => Promise<unknown>) {
  const isMeant = (request: Request) =>
    request.method() === method && new URL(request.url()).pathname.endsWith(path)
  const [request] = await Promise.all([page.waitForRequest(isMeant), act()])
  return request.postDataJSON() ?? Object.fromEntries(new URL(request.url()).searchParams)
}

/** Presses a button that saves a workbook, by itself the one that every list has, and reads it. */
export async function exported(page: Page, name = '导出 Excel（当前查询条件）') {
  const saving = page.waitForEvent('download')
  await button(page, name).click()
  const file = await saving
  return { fileName: file.suggestedFilename(), rows: (await readXlsxFile(await file.path()))[0]!.data }
}

/** Hands a workbook to the import dialog on top. */
export async function importSheet(page: Page, rows: (string | number)[][]): Promise<void> {
  const buffer = await writeXlsxFile(rows).toBuffer()
  const file = { name: 'list.xlsx', mimeType: 'application/zip', buffer }
  await dialog(page).locator('input[type=file]').setInputFiles(file)
  await button(dialog(page), '导入').click()
}

/** Opens what the home page says is to be done. */
export async function takeUp(page: Page, todo: string): Promise<void> {
  await page.goto('/')
  await page.getByRole('main').getByRole('link', { name: todo }).click()
}

/** Approves a document from the inbox. */
export async function agree(page: Page, documentNo: string): Promise<void> {
  await page.goto('/workflow/todo')
  await press(row(page, documentNo), '审批')
  await button(page, '同意').click()
  await answer(page, '同意', '已同意')
}

/** Colleagues at their own desks: `as('buyer')` signs in at the first call and answers the same page ever after. */
export function colleagues(browser: Browser, demo: Demo) {
  const desks = new Map<string, Page>()
  return async (username: string): Promise<Page> => {
    const page = desks.get(username) ?? (await browser.newPage({ baseURL: demo.url }))
    if (!desks.has(username)) await demo.signIn(page, username)
    desks.set(username, page)
    return page
  }
}
