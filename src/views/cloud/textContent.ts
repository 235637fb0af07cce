const BYTE_ORDER_MARK = '\uFEFF'

/** A text file as a text area holds it, with what is needed to write it back as it was. */
export interface TextContent {
  text: string
  /** Other text can be shown after a fashion, but saving it would destroy it. */
  isUtf8: boolean
  prefix: string
  lineEnd: string
}

export function decodeText(bytes: ArrayBuffer): TextContent {
  const isWellFormed = isUtf8(bytes)
  // A Chinese Excel saves lists so.
  const whole = new TextDecoder(isWellFormed ? 'utf-8' : 'gb18030', { ignoreBOM: true }).decode(bytes)
  const prefix = whole.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  return {
    text: whole.slice(prefix.length).replaceAll('\r\n', '\n'),
    // UTF-16 without a mark passes for UTF-8, but for its zeros.
    isUtf8: isWellFormed && !whole.includes('\0'),
    prefix,
    lineEnd: whole.includes('\r\n') ? '\r\n' : '\n',
  }
}

export const encodeText = (text: string, { prefix, lineEnd }: TextContent): Blob =>
  new Blob([prefix + text.replaceAll('\n', lineEnd)], { type: 'text/plain;charset=utf-8' })

function isUtf8(bytes: ArrayBuffer): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}
