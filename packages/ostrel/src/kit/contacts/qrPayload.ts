/*
 * Writes the text of a personal QR code and sorts scanned text into a user id or a group token,
 * with null for whatever fits neither.
 */
import { parsedObject, textOf } from '../../engine/values'

export type ScannedCode = { kind: 'user'; userId: string } | { kind: 'group'; token: string }

export const personalQrText = (userId: string): string => JSON.stringify({ type: 1, content: userId })

export function parseQrText(text: string): ScannedCode | null {
  if (text.length > 2048) return null
  const fields = parsedObject(text) ?? {}
  // A missing version passes, as `personalQrText` writes none.
  if (fields.schemaVersion !== undefined && textOf(fields.schemaVersion) !== '1') return null
  const type = textOf(fields.type)
  const content = textOf(fields.content)
  // One to 19 digits without a leading zero, kept as a string.
  if (type === '1' && /^[1-9]\d{0,18}$/.test(content)) return { kind: 'user', userId: content }
  if (type === '2' && content.startsWith('vgi1.') && content.length <= 512) {
    return { kind: 'group', token: content }
  }
  return null
}
