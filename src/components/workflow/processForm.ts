import { FormFieldType } from '@/enums'
import { translate } from '@/utils/i18n'
import type { ProcessFormField } from '@/utils/workflow/design'

/** What has been entered in a request form, by field key; a field that was never touched is missing. */
export type ProcessFormValues = Record<string, string | number | null | undefined>

/** Without a prototype, since a field may be called `constructor`. */
export const emptyFormValues = (): ProcessFormValues => Object.create(null)

export function newFormField(fields: readonly ProcessFormField[]): ProcessFormField {
  const taken = new Set(fields.map(({ field }) => field))
  let n = fields.length + 1
  while (taken.has(`field${n}`)) n++
  return {
    field: `field${n}`,
    label: translate('workflow.form.fieldN', { n }),
    type: FormFieldType.INPUT,
    required: false,
    placeholder: '',
    options: [],
  }
}
