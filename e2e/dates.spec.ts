/*
 * Checks how date fields treat text typed by hand, in a search filter and in a form dialog. A
 * readable date counts as soon as a click leaves the field, without Enter; unreadable text stays
 * visible and holds back the query.
 */
import { day } from '../demo-server/clock.ts'
import { expect, test } from './fixtures'
import { button, dialog } from './steps'

/** 2027-1-5 for 2027-01-05. */
const byHand = (date: string) => date.replaceAll('-0', '-')

test('a date typed by hand counts at the click that leaves it, and what is none stays in sight', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')

  await test.step('a filter asks for the days that were typed, or not at all', async () => {
    await page.goto('/scm/sales')
    await button(page, '展开').click()
    // Records the date range of each order query, so the test can also prove that none was sent.
    const asked: string[] = []
    page.on('request', (request) => {
      const { pathname, searchParams } = new URL(request.url())
      if (pathname === '/api/scm/sales/order')
        asked.push(`${searchParams.get('beginDate')} ${searchParams.get('endDate')}`)
    })
    const [start, end] = [page.getByPlaceholder('开始日期'), page.getByPlaceholder('结束日期')]
    await start.click()
    await page.keyboard.type(byHand(day(-60)))
    await end.click()
    await page.keyboard.type(byHand(day(-30)))
    await button(page, '查询').click()
    await expect.poll(() => asked).toEqual([`${day(-60)} ${day(-30)}`])

    // Not a date, so this search must send nothing. The list checked after the reset shows it: one
    // entry from the first search and one without dates.
    await end.fill('月底')
    await button(page, '查询').click()
    await expect(page.locator('.search-form')).toContainText(`请写成 ${day()}`)
    await expect(end).toHaveValue('月底')
    await button(page, '重置').click()
    await expect(end).toHaveValue('')
    expect(asked).toEqual([`${day(-60)} ${day(-30)}`, 'null null'])
  })

  await test.step('in a form, the calendar and Escape have the last word', async () => {
    await page.goto('/hr/contract')
    await button(page, '新签合同').click()
    const start = dialog(page).getByLabel('开始日期')
    await start.click()
    await start.fill('下周')
    await page.locator('.ant-picker-cell-selected:visible').click()
    await expect(start).toHaveValue(day())
    await start.fill('下周')
    await button(dialog(page), '保存').click()
    await expect(start).toHaveValue('下周')
    // Escape drops the unreadable text and brings back the last valid date, the one picked in the
    // calendar.
    await start.press('Escape')
    await expect(start).toHaveValue(day())
    await start.fill(byHand(day(3)))
    await button(dialog(page), '保存').click()
    await expect(start).toHaveValue(day(3))
  })
})
