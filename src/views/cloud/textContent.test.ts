/*
 * Checks that decoding and encoding keep a file's mark and line ends, and that other encodings are
 * shown but not taken for UTF-8.
 */
import { expect, it } from 'vitest'
import { decodeText, encodeText } from './textContent'

const decode = (bytes: Iterable<number>) => decodeText(Uint8Array.from(bytes).buffer)

it('writes a file back with its mark and its line ends', async () => {
  // The mark goes to prefix and CRLF to lineEnd, so the edited text holds neither.
  const source = decode(new TextEncoder().encode('\uFEFF甲\r\n乙'))
  expect(source).toMatchObject({ text: '甲\n乙', isUtf8: true })
  const written = await encodeText('甲\n丙', source).arrayBuffer()
  expect([...new Uint8Array(written)]).toEqual([...new TextEncoder().encode('\uFEFF甲\r\n丙')])
})

it.each([
  ['GBK', [0xd6, 0xd0, 0xce, 0xc4], '中文'],
  ['UTF-16', [0x61, 0, 0x62, 0], 'a\0b\0'],
])('does not take %s for UTF-8, and shows what it can', (_, bytes, text) =>
  expect(decode(bytes)).toMatchObject({ isUtf8: false, text }),
)
