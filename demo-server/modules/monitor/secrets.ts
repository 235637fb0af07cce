const HIDDEN = '******'
const SECRET_NAME =
  /pass|pwd|secret|token|ticket|captcha|credential|webhook|url|link|(api|app|access|private)_?key|(share|access|extract|verify|sms|sign)_?code/i
const LONGEST = 4000

export const isSecret = (name: string): boolean => SECRET_NAME.test(name)

/** JSON for administrators to read, without anything that would let them act as somebody else. */
export function withoutSecrets(value: unknown): string {
  if (value == null || Buffer.isBuffer(value)) return ''
  // A bare text has no name to tell whether it is a new password or key.
  if (typeof value === 'string') return HIDDEN
  const text = JSON.stringify(value, function (this: { key?: unknown }, name, field: unknown) {
    const meaning = name === 'value' && typeof this.key === 'string' ? this.key : name
    const isText = typeof field === 'string' || typeof field === 'number'
    return isText && field !== '' && isSecret(meaning) ? HIDDEN : field
  })
  return text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text
}
