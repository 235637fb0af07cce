// How people type here: words from an input method, letters and digits in full width, and changes of mind.
import type { Page } from '@playwright/test'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { expect, test } from './fixtures.ts'
import { button, dialog, field, finish, press, row, sentBy } from './steps.ts'

test.beforeEach(({ page, demo }) => demo.signIn(page, 'admin'))

/** Writes a word as an input method does: its letters stand in the field until it is chosen. */
async function compose(page: Page, letters: string, word: string) {
  const session = await page.context().newCDPSession(page)
  // 'kaiguan' stands in the field as 'k', 'ka', 'kai' and so on, with the caret at the end each
  // time. The field therefore sees unfinished text seven times before the word replaces it.
  for (let length = 1; length <= letters.length; length++) {
    const text = letters.slice(0, length)
    await session.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length })
  }
  await session.send('Input.insertText', { text: word })
  await session.detach()
}

test('a search finds what is meant, however it is typed', async ({ page }) => {
  await page.goto('/wms/material')
  const keyword = field(page.getByRole('main'), '物料')
  const byKey = () => keyword.press('Enter')
  const byMouse = () => button(page, '查询').click()
  // insertText raises an input event without any key events, as pasting does, so the page can't
  // rely on keys to notice the text.
  const write = (text: string) => () => page.keyboard.insertText(text)
  // The last two values are what the field shows and what the request carries. 'ＳＫＰ－ＧＹ' is
  // narrowed in the field itself, while '１０ 米（白）' stays as typed and only its digits are narrowed
  // in the request; the brackets stay wide in both.
  for (const [way, type, search, shown, sent] of [
    ['composed', () => compose(page, 'kaiguan', '开关'), byMouse, '开关', '开关'],
    ['pasted after it was composed', write('开关'), byMouse, '开关', '开关'],
    ['in full width', write('ＳＫＰ－ＧＹ'), byKey, 'SKP-GY', 'SKP-GY'],
    ['partly in full width', write('１０ 米（白）'), byMouse, '１０ 米（白）', '10 米（白）'],
    ['with blanks around', write('　开关 '), byMouse, '　开关 ', '开关'],
  ] as const) {
    await test.step(way, async () => {
      await keyword.click()
      await type()
      // The search is handed over as a function, so that its request is caught while it runs.
      expect(await sentBy(page, 'GET', '/wms/material', search)).toMatchObject({ keyword: sent })
      await expect(keyword).toHaveValue(shown)
      // The ways share one page, so each has to leave the field empty for the next.
      await button(page, '重置').click()
      await expect(keyword).toHaveValue('')
    })
  }
})

test('codes are stored as scanners read them, and other texts as they were written', async ({
  page,
  demo,
}) => {
  await page.goto('/wms/material')
  await press(row(page, 'SKP-GD'), '编辑')
  for (const [name, text, shown] of [
    ['条码', '６９０１２３４５６７８９２', '6901234567892'],
    ['规格型号', '白色，Ａ 款', '白色，Ａ 款'],
  ] as const) {
    await field(page, name).fill(text)
    // The barcode is expected in plain digits once the field is left, whereas the comma and the
    // 'Ａ' of the specification must stay wide.
    await field(page, name).blur()
    await expect(field(page, name)).toHaveValue(shown)
  }
  await button(page, '保存').click()
  // The click returns before the server has stored anything, so the table is asked until it
  // matches.
  await expect
    .poll(() => demo.server.db(materials).rows.find(({ code }) => code === 'SKP-GD'))
    .toMatchObject({ barcode: '6901234567892', spec: '白色，Ａ 款' })
})

test('capitals can be undone letter by letter', async ({ page }) => {
  await page.goto('/system/code-rule')
  await press(row(page, /^采购订单/), '修改')
  const prefix = field(page, '前缀')
  await prefix.fill('')
  await prefix.pressSequentially('cgx')
  await prefix.press('Control+z')
  await expect(prefix).not.toHaveValue(/x/)
  await prefix.fill('cg')
  // 'cg' was typed, yet both the sample number and the request below must carry 'CG'.
  await expect(page.getByText(/^CG\d+1$/)).toBeVisible()
  expect(await sentBy(page, 'PUT', '/scm_purchase', () => prefix.press('Control+Enter'))).toMatchObject({
    prefix: 'CG',
  })
})

test('in Safari, too, the keys that end a word do nothing else', async ({ page }) => {
  /** There they come when the composition has ended already. */
  const endWord = (key: string) =>
    page.evaluate((name) => {
      const target = document.activeElement!
      target.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
      // isComposing is false on an event made like this, so the key code 229 is the one sign left
      // that the key belongs to the input method.
      const event = { key: name, code: name, keyCode: 229, bubbles: true, cancelable: true }
      // dispatchEvent returns false when a handler has prevented the default, so true means that
      // nobody took the key.
      return target.dispatchEvent(new KeyboardEvent('keydown', event))
    }, key)

  await page.goto('/cloud/index')
  await page.getByRole('button', { name: '个人文件' }).click()
  await button(page, '新建').click()
  await page.getByRole('menuitem', { name: '新建文件夹' }).click()
  await compose(page, 'tuzhi', '图纸')
  expect([await endWord('Enter'), await endWord('Escape')]).toEqual([true, true])
  await expect(field(dialog(page), '文件名')).toHaveValue('图纸')
  // The dialog is still open and the field still has the focus, so typing goes on behind the word:
  // '图纸2027'.
  await page.keyboard.insertText('2027')
  await finish(page, '确定')
  await expect(row(page, '图纸2027')).toBeVisible()

  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: '搜索菜单' }).fill('物料')
  await endWord('ArrowDown')
  await expect(page.getByRole('option').first()).toHaveAttribute('aria-selected', 'true')
  await endWord('Enter')
  await expect(page).toHaveURL(/\/cloud/)
  // A real Enter does open the entry, which shows that the list was ready and had ignored the
  // other one.
  await page.keyboard.press('Enter')
  await expect(page).not.toHaveURL(/\/cloud/)
})
