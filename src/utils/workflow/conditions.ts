import { ConditionOperator, FormFieldType } from '@/enums'
import type { ConditionOption, ConditionRule } from './design'
import { operatorOptions } from './vocabulary'

const { EQ, NE, GT, GE, LT, LE, IN, CONTAINS } = ConditionOperator

const OPERATORS: Record<FormFieldType, ConditionOperator[]> = {
  [FormFieldType.NUMBER]: [EQ, NE, GT, GE, LT, LE, IN],
  [FormFieldType.DATE]: [EQ, NE, GT, GE, LT, LE],
  [FormFieldType.SELECT]: [EQ, NE, IN],
  [FormFieldType.INPUT]: [EQ, NE, IN, CONTAINS],
  [FormFieldType.TEXTAREA]: [EQ, NE, CONTAINS],
}

/** The operators that suit a field's type; all of them when the type isn't known. */
export function operatorsForType(type: FormFieldType | undefined) {
  const allowed = type && OPERATORS[type]
  return operatorOptions().filter(({ value }) => !allowed || allowed.includes(value))
}

export const isRuleComplete = ({ field, operator, value }: ConditionRule) =>
  Boolean(field && operator) && String(value ?? '').trim() !== ''

export const normalizeOptions = (
  options: readonly (string | ConditionOption)[] | null | undefined,
): ConditionOption[] =>
  (options ?? []).map((option) => (typeof option === 'string' ? { label: option, value: option } : option))
