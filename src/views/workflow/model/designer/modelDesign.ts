import type { DictItem } from '@/api/system/dict'
import type { BusinessVariable, ProcessModel } from '@/api/workflow/model'
import { translate } from '@/utils/i18n'
import type { ConditionField, ProcessDesign, ProcessFormField } from '@/utils/workflow/design'
import { readStoredDesign } from '@/utils/workflow/storedDesign'
import { validateFlow, validateFormFields } from '@/utils/workflow/validation'

type Dicts = Readonly<Record<string, readonly DictItem[] | undefined>>

/** What the conditions of a process can ask for: its form, and what a business document hands over. */
export function conditionFieldsOf(
  form: readonly ProcessFormField[],
  variables: readonly BusinessVariable[] = [],
  dicts: Dicts = {},
): ConditionField[] {
  return [
    ...form,
    ...variables.map(({ field, label, type, dictType, options }) => ({
      field,
      label: translate('workflow.model.businessVar', { label }),
      type,
      options: [
        ...((dictType && dicts[dictType]) || []).map((item) => ({ label: item.label, value: item.value })),
        ...(options ?? []),
      ],
    })),
  ]
}

/** What keeps a design from being stored and published. */
export function designFaults({ form, flow }: ProcessDesign, fields: readonly ConditionField[]) {
  return {
    form: validateFormFields(form).map((msg) => translate('workflow.model.formError', { msg })),
    flow: validateFlow(flow, fields).errors.map((msg) => translate('workflow.model.flowError', { msg })),
  }
}

/** The same for what the server has stored, which may be damaged or older than today's rules. */
export function storedDesignFaults({ form, flow, business }: ProcessModel): string[] {
  const { problems, ...design } = readStoredDesign({ form, flow })
  const faults = designFaults(design, conditionFieldsOf(design.form, business?.variables))
  return [...problems, ...faults.form, ...faults.flow]
}
