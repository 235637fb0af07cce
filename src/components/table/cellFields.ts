import { useFormContext, useFormContextProvider } from 'antdv-next/dist/form/context'
import type { validateRules } from 'antdv-next/dist/form/utils/validateUtil'
import { computed, inject, onBeforeUnmount, provide, useId, type InjectionKey } from 'vue'

type FormContext = ReturnType<typeof useFormContext>['value']
export type Field = Parameters<NonNullable<FormContext['addField']>>[1]
export type Rules = Parameters<typeof validateRules>[2]
export type FieldName = string | number | (string | number)[]

export const valueAt = (root: unknown, path: readonly (string | number)[]): unknown =>
  path.reduce((owner, step) => (owner as never)?.[step], root)

/** The form's own rules for a field and those of its item. */
export const fieldRules = (
  formRules: unknown,
  path: readonly (string | number)[],
  ownRules: Rules = [],
): Rules => [valueAt(formRules, path) ?? [], ownRules].flat() as Rules

const CELL_FORM: InjectionKey<unknown> = Symbol('cell form')

/** Whether this form item stands in a line's cell, and not in a form that a dialog of the cell brings. */
export const isInCell = (): boolean => inject(CELL_FORM, null) === useFormContext()

/**
 * Gives the form items of one cell keys of their own, and answers them. The kit files an item under its name, which holds the
 * line's position: once a line has been removed or put first, items would take each other's place and go unchecked.
 */
export function useCellFields(): () => Field[] {
  const form = useFormContext()
  const cellId = useId()
  const fields = new Map<string, Field>()
  let count = 0

  function addField(_name: string, field: Field): void {
    const key = `${cellId} ${count++}`
    fields.set(key, field)
    form.value.addField?.(key, field)
  }

  function removeField(name: string): void {
    for (const [key, field] of fields) {
      if (!name.endsWith(field.namePath().join('_'))) continue
      fields.delete(key)
      form.value.removeField?.(key)
    }
  }

  const cellForm = computed(() => ({ ...form.value, addField, removeField }))
  useFormContextProvider(cellForm)
  provide(CELL_FORM, cellForm)
  onBeforeUnmount(() => fields.forEach((_, key) => form.value.removeField?.(key)))
  return () => [...fields.values()]
}
