/*
 * Short Playwright actions that find their target by name, text or class and take the last match,
 * so that of several the one latest in the document is used.
 */
import { expect, type Locator, type Page } from '@playwright/test'

/** The kit puts a blank into a button's name of two characters. */
export const press = (within: Page | Locator, name: string) =>
  within
    .getByRole('button', { name: new RegExp([...name].join('\\s?')) })
    .last()
    .click()

export const row = (page: Page, name: string) => page.getByRole('row', { name }).last()

export const type = (page: Page, name: string, text: string) =>
  page.getByRole('spinbutton', { name }).last().fill(text)

export const write = (page: Page, name: string, text: string) =>
  page.getByRole('textbox', { name }).last().fill(text)

export const sees = (page: Page, text: string) => expect(page.getByText(text).last()).toBeVisible()

/**
 * Waits until the buttons are gone, so that the next step doesn't meet a dialog that is still
 * closing.
 */
export async function confirm(page: Page): Promise<void> {
  const buttons = page.locator('.ant-modal-confirm-btns:visible button')
  await buttons.last().click()
  await expect(buttons).toHaveCount(0)
}

export async function choose(page: Page, name: string, text: string): Promise<void> {
  await page.getByRole('combobox', { name }).last().fill(text)
  await page.locator('.ant-select-item-option:visible', { hasText: text }).last().click()
  // A list still closing would offer its options to the next `choose`.
  await expect(page.locator('.ant-select-item-option:visible')).toHaveCount(0)
}
