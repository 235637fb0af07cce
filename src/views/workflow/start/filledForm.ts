import type { ProcessFormValues } from '@/components/workflow/processForm'
import type { ProcessFormField } from '@/utils/workflow/design'

export interface FilledForm {
  values: ProcessFormValues
  /** What was entered in fields that the form has no more. */
  left: { label: string; value: ProcessFormValues[string] }[]
}

/**
 * The process was published with another form while this one was filled in: what was entered goes to the field with the same
 * key, else to the one with the same label, as long as that can take it.
 */
export function refill(
  { values, left }: FilledForm,
  before: readonly ProcessFormField[],
  now: readonly ProcessFormField[],
): FilledForm {
  const entered = new Set(before.filter(({ field }) => (values[field] ?? '') !== ''))
  const takes = ({ type, options }: ProcessFormField, { field, type: typeBefore }: ProcessFormField) =>
    type === typeBefore && (type !== 'SELECT' || options?.includes(String(values[field])))
  // A field may be called `constructor`.
  const refilled: ProcessFormValues = Object.fromEntries(now.map(({ field }) => [field, undefined]))
  for (const name of ['field', 'label'] as const) {
    for (const each of now) {
      if (refilled[each.field] !== undefined) continue
      const source = [...entered].find((old) => old[name] === each[name] && takes(each, old))
      if (source) refilled[each.field] = values[source.field]
      if (source) entered.delete(source)
    }
  }
  return {
    values: refilled,
    left: [...left, ...[...entered].map(({ field, label }) => ({ label, value: values[field] }))],
  }
}
