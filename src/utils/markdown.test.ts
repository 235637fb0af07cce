/*
 * Checks what survives when Markdown becomes HTML: formatting stays, while scripts, fetched media,
 * form controls and attributes that could imitate the app's screens go. Most cases run through
 * `markdown`; the last ones hold `markdownBlocks` against it, since its joined blocks must give
 * the same HTML.
 */
import { expect, test } from 'vitest'
import { markdown, markdownBlocks } from './markdown'

test('links open in a tab of their own and line breaks stay', () => {
  // The lookaheads accept the three attributes in any order.
  expect(markdown('[单据](https://example.com)')).toMatch(
    /<a (?=.*target="_blank")(?=.*rel="noopener noreferrer")(?=.*href="https:\/\/example\.com").*>单据<\/a>/,
  )
  expect(markdown('第一行\n第二行')).toContain('第一行<br>第二行')
  expect(markdown(undefined)).toBe('')
})

test.each([
  '![图](https://example.com/a.png)',
  '<script>alert(1)</script>',
  '<img src=x onerror=alert(1)>',
  '<style>p{}</style>',
  '<p style="color:red" onclick="alert(1)">文</p>',
  '<form action="/x">文</form>',
  '<input name="a">',
  '<iframe srcdoc="x"></iframe>',
  '[点](javascript:alert(1))',
])('%s loses what could do harm', (text) => {
  expect(markdown(text)).not.toMatch(/<(img|script|style|form|input|iframe)|style=|on\w+=|javascript:/i)
})

test.each([
  '<video src="//far.example/a" poster="//far.example/b">文</video>',
  '<audio src="//far.example/a"></audio>',
  '<source srcset="//far.example/a">',
  '<table background="//far.example/a"><tr><td background="//far.example/b">文</td></tr></table>',
  '<a href="/x" ping="//far.example/a">文</a>',
  '<div class="ant-modal" id="app" role="dialog" data-v-1 aria-label="登录">文</div>',
  '<dialog open>登录</dialog>',
  '<button>登录</button>',
])('%s neither fetches nor poses as ours', (text) => {
  // The leading word makes each tag inline HTML within a paragraph instead of a block of its own.
  expect(markdown(`前 ${text}`)).not.toMatch(/far\.example|class=|id=|role=|data-|aria-|<dialog|<button/)
})

test('tables keep their alignment and lists their first number', () => {
  expect(markdown('| 额 |\n| -: |\n| 1 |')).toContain('<td align="right">1</td>')
  expect(markdown('3. 三')).toContain('<ol start="3">')
})

test('a text that grows keeps the blocks it had', () => {
  const before = markdownBlocks('## 题\n\n第一段\n\n- 一')
  const after = markdownBlocks('## 题\n\n第一段\n\n- 一\n- 二', before)
  // Identity is compared, not content: heading and paragraph are reused because their source at
  // the same index is unchanged, while the longer list is rendered anew.
  expect(after.map((block, at) => block === before[at])).toEqual([true, true, false])
  expect(after.map(({ html }) => html).join('')).toBe(markdown('## 题\n\n第一段\n\n- 一\n- 二'))
})

test.each(['<details>\n\n里面\n\n</details>', '[单据][1]\n\n[1]: https://example.com'])(
  'what reaches over several blocks stays whole: %s',
  (text) => {
    // An HTML or definition token anywhere makes the whole text one block.
    expect(markdownBlocks(text).map(({ html }) => html)).toEqual([markdown(text)])
  },
)
