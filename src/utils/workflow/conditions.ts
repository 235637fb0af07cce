import { ConditionOperator, FormFieldType } from '@/enums'
import type { ConditionField, ConditionOption, ConditionRule } from './design'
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

type KnownField = Partial<Pick<ConditionField, 'type' | 'options'>>

const COMMA = /[,，]/
const GROUPED_NUMBER = /^[-+]?\d{1,3}(?:[,，]\d{3})+(?:\.\d*)?$/
const NUMBER = /^[-+]?(?:\d+\.?\d*|\.\d+)$/
const DAY = /^\d{4}-\d\d-\d\d$/

/** What a rule compares with: several values with IN. */
export const valuesOf = ({ operator, value }: ConditionRule): string[] => {
  const text = String(value ?? '')
  return (operator === IN ? text.split(COMMA) : [text]).map((piece) => piece.trim())
}

/** People write an option's label and group an amount's digits; the process engine compares neither. */
export function storedValue(rule: ConditionRule, { type, options }: KnownField = {}): string {
  const text = String(rule.value ?? '')
  if (type === FormFieldType.SELECT) return valuesOf(rule).map(optionValue(options)).join(',')
  const isGrouped = type === FormFieldType.NUMBER && rule.operator !== IN && GROUPED_NUMBER.test(text.trim())
  return isGrouped ? text.trim().replace(/[,，]/g, '') : text
}

/** The list of options as people write it, wherever `storedValue` finds the way back. */
export function writtenValue(rule: ConditionRule, { type, options }: KnownField = {}): string {
  if (type !== FormFieldType.SELECT || rule.operator !== IN) return rule.value
  const back = optionValue(options)
  const labelOf = (piece: string) => {
    const label = normalizeOptions(options).find(({ value }) => String(value) === piece)?.label
    return label && !COMMA.test(label) && back(label) === piece ? label : piece
  }
  return valuesOf(rule).map(labelOf).join(',')
}

const optionValue = (options: KnownField['options']) => (piece: string) => {
  const known = normalizeOptions(options)
  if (known.some(({ value }) => String(value) === piece)) return piece
  return String(known.find(({ label }) => label.trim() === piece)?.value ?? piece)
}

/** Whether a complete rule can be decided: its field may have changed its type or its options since. */
export function suitsField(rule: ConditionRule, field: KnownField = {}): boolean {
  const { type, options } = field
  if (!operatorsForType(type).some(({ value }) => value === rule.operator)) return false
  const known = normalizeOptions(options).map(({ value }) => String(value))
  const isSound = (value: string) => {
    if (type === FormFieldType.NUMBER) return NUMBER.test(value)
    if (type === FormFieldType.DATE) return DAY.test(value)
    return type !== FormFieldType.SELECT || !known.length || known.includes(value)
  }
  const values = valuesOf({ ...rule, value: storedValue(rule, field) }).filter(Boolean)
  return values.length > 0 && values.every(isSound)
}

/** Turns what was written in a branch's rules into what is stored. */
export function settleConditions(groups: ConditionRule[][], fields: readonly ConditionField[]): void {
  for (const rule of groups.flat()) {
    const known = fields.find(({ field }) => field === rule.field)
    if (known) rule.value = storedValue(rule, known)
  }
}
