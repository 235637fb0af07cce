// What people do on every page. Each step waits for what it needs and for nothing more.
import type { Browser, Locator, Page } from '@playwright/test'
import readXlsxFile from 'read-excel-file/node'
import { expect, type Demo } from './fixtures.ts'

/** The kit puts a blank between the two characters of a short name, and an icon may stand before it. */
export function button(within: Page | Locator, name: string | RegExp): Locator {
  if (typeof name === 'string') {
    const characters = [...name].map((each) => each.replace(/[()?+*.]/, '\\$&'))
    name = new RegExp(`(^|\\s)${characters.join('\\s?')}$`)
  }
  return within.getByRole('button', { name }).last()
}
export const dialog = (page: Page) => page.getByRole('dialog').last()
/** The form or detail that lies on top. */
export const top = (page: Page) => page.locator('.sub-page:not([inert])')
export const field = (within: Page | Locator, name: string) => within.getByRole('textbox', { name }).last()
export const number = (within: Page | Locator, name: string) =>
  within.getByRole('spinbutton', { name }).last()
/** Any input of the dialog on top, by its whole label. */
export const input = (page: Page, name: string) => dialog(page).getByLabel(name, { exact: true })
export const row = (page: Page, name: string | RegExp) => page.getByRole('row', { name }).first()

/** The first row with cells: a table's headings, and their names for screen readers, stand in rows before it. */
export const firstRow = (within: Page | Locator) =>
  within
    .getByRole('row')
    .filter({ has: ('page' in within ? within.page() : within).getByRole('cell') })
    .first()

/** Presses a row's button, which stands in the row's menu where the table has no room for it. */
export async function press(within: Locator, name: string): Promise<void> {
  const more = within.getByRole('button', { name: '更多', exact: true })
  // It may leave for the menu meanwhile, when a column turns out to need the room.
  await expect(async () => {
    await button(within, name).or(more).first().waitFor()
    if (await button(within, name).count()) return button(within, name).click({ timeout: 5000 })
    await more.click({ timeout: 5000 })
    await within.getByRole('menuitem', { name }).click({ timeout: 5000 })
  }).toPass()
}

/** A row's buttons, also those that its menu has taken in: only so can it be told that one is missing. */
export const rowButtons = (within: Locator, hasText?: string) =>
  within.locator('.row-actions button:not(.more-actions)', { hasText })

/** Types into a select and takes what it finds. */
export async function chooseIn(select: Locator, text: string): Promise<void> {
  await select.fill(text)
  await take(select.page(), text)
}
export const choose = (page: Page, name: string, text: string) =>
  chooseIn(page.getByRole('combobox', { name }).last(), text)

/** Opens a select and takes what it offers. */
export async function pickIn(select: Locator, text: string): Promise<void> {
  await select.click()
  await take(select.page(), text)
}
export const pick = (page: Page, name: string, text: string) =>
  pickIn(page.getByRole('combobox', { name }).last(), text)

/** The next select's options must not be mistaken for those that are still closing. */
async function take(page: Page, text: string): Promise<void> {
  const options = page.locator('.ant-select-item-option:visible')
  await options.filter({ hasText: text }).first().click()
  await expect(options).toHaveCount(0)
}

export async function enterDate(page: Page, name: string, date: string): Promise<void> {
  await field(page, name).click()
  await field(page, name).fill(date)
  await field(page, name).press('Enter')
}

/** Says yes to a question. */
export async function confirm(page: Page): Promise<void> {
  const buttons = page.locator('.ant-modal-confirm-btns:visible button')
  await buttons.last().click()
  await expect(buttons).toHaveCount(0)
}

/** Closes the dialog on top by one of its buttons. */
export async function finish(page: Page, name = '保存'): Promise<void> {
  await button(dialog(page), name).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

export const told = (page: Page, text: string) =>
  expect(page.locator('.ant-message').getByText(text).last()).toBeVisible()

export const sees = (page: Page, text: string) => expect(page.getByText(text).last()).toBeVisible()

/** Presses a button that saves a workbook, by itself the one that every list has, and reads it. */
export async function exported(page: Page, name = '导出 Excel（当前查询条件）') {
  const saving = page.waitForEvent('download')
  await button(page, name).click()
  const file = await saving
  return { fileName: file.suggestedFilename(), rows: (await readXlsxFile(await file.path()))[0]!.data }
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
  await finish(page, '同意')
  await told(page, '已同意')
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
