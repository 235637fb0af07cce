import { expect, test } from 'vitest'

// The sanitiser asks the node for its name, which the test's document knows only of elements and texts.
const names = new Map([
  [1, (node: Node) => (node as Element).tagName],
  [3, () => '#text'],
])
Object.defineProperty(Node.prototype, 'nodeName', {
  configurable: true,
  get(this: Node) {
    return names.get(this.nodeType)?.(this) ?? '#comment'
  },
})
const { markdown } = await import('./markdown')

test('links open in a tab of their own and line breaks stay', () => {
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
