/*
 * Finds and fills form controls by their accessible names, taking the last match for number fields
 * and dropdowns.
 */
import type { Page } from '@playwright/test'
import { field } from './funnelSteps.ts'

/**
 * Leaves out pages marked inert, so that buttons are sought on the one that can be used.
 */
export const top = (page: Page) => page.locator('.sub-page:not([inert])')
export const number = (page: Page, name: string) => page.getByRole('spinbutton', { name }).last()
export const row = (page: Page, name: string) => page.getByRole('row', { name }).first()

export async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.getByRole('combobox', { name }).last().click()
  await page.locator('.ant-select-item-option:visible', { hasText: text }).first().click()
}

export async function enterDate(page: Page, name: string, date: string): Promise<void> {
  await field(page, name).click()
  await field(page, name).fill(date)
  await field(page, name).press('Enter')
}
