import { translate } from '../i18n'

/** Exactly the fields that the blank payload has, an empty text or a missing value as null. */
export function payloadOf<Payload extends object>(form: NoInfer<Payload>, blank: Payload): Payload {
  const names = Object.keys(blank) as (keyof Payload)[]
  return Object.fromEntries(
    names.map((name) => [name, form[name] === '' ? null : (form[name] ?? null)]),
  ) as Payload
}

/** For the end of a range of days or months; an empty end or start is left to other rules. */
export const notBefore = <Value extends string | number>(
  start: () => Value | null | undefined,
  key: string,
) => ({
  async validator(_rule: unknown, end: Value | null | undefined) {
    const first = start()
    if (end && first && end < first) throw new Error(translate(key))
  },
})
