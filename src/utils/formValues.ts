/** Exactly these fields, or those that the blank payload has; an empty text or a missing value as null. */
export function payloadOf<Payload extends object>(
  form: Partial<NoInfer<Payload>>,
  fields: Payload | readonly (keyof Payload)[],
): Payload {
  const names = (Array.isArray(fields) ? fields : Object.keys(fields)) as (keyof Payload)[]
  return Object.fromEntries(
    names.map((name) => [name, form[name] === '' ? null : (form[name] ?? null)]),
  ) as Payload
}
