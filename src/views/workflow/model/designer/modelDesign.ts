import type { DictItem } from '@/api/system/dict'
import type { BusinessVariable, ProcessModel } from '@/api/workflow/model'
import { translate } from '@/utils/i18n'
import {
  normalizeFormFields,
  type ConditionField,
  type FlowNode,
  type ProcessDesign,
  type ProcessFormField,
} from '@/utils/workflow/design'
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

/** A design as lists of fields and steps, in which the changes of two people can be put together. */
export function toLists({ form, flow }: ProcessDesign) {
  const steps: FlowNode[] = []
  for (let node: FlowNode | null = flow; node; node = node.next) steps.push({ ...node, next: null })
  return {
    form: { fields: normalizeFormFields(form).map((field) => ({ ...field, id: field.field })) },
    flow: { steps },
  }
}

export const fromLists = ({ form, flow }: ReturnType<typeof toLists>) => ({
  form: form.fields.map(({ id: _id, ...field }) => field),
  flow: flow.steps.reduceRight<FlowNode | null>((next, node) => ({ ...node, next }), null),
})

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
