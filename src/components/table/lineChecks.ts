import { useFormContext } from 'antdv-next/dist/form/context'
import { isVNode, onBeforeUnmount, useId, type VNode } from 'vue'
import { isWrong } from '@/components/form/FieldChecks'
import FieldItem from '@/components/form/FieldItem'
import { fieldRules, valueAt, type Field, type FieldName, type Rules } from './cellFields'

interface Lines<Line> {
  all: () => readonly Line[]
  /** The content of a line's cells, without drawing it. */
  cells: (line: Line, index: number) => unknown
  /** The form items of a line; nothing when it isn't drawn. */
  fields: (line: Line) => Field[] | undefined
  draw: (line: Line) => Promise<unknown>
  show: (line: Line) => Promise<unknown>
}

/** Lets the surrounding form check the lines that aren't drawn, and shows the first line with a fault. */
export function useUndrawnLinesCheck<Line>(lines: Lines<Line>): void {
  const form = useFormContext()
  const name = `lines ${useId()}`

  async function check(): Promise<void> {
    const all = [...lines.all()]
    if (all.every((line) => lines.fields(line))) return
    const items = all.map((line, index) => formItems(lines.cells(line, index)))
    // A form item inside a component of the page's can only be checked by drawing it.
    const hidesItems = all.some((line, index) => (lines.fields(line)?.length ?? 0) > items[index]!.length)
    for (const [index, line] of all.entries()) {
      if (hidesItems || !(await Promise.all(items[index]!.map(passes))).every(Boolean)) await checkDrawn(line)
    }
  }

  async function checkDrawn(line: Line): Promise<void> {
    await lines.draw(line)
    try {
      await Promise.all((lines.fields(line) ?? []).map((field) => field.validateRules()))
    } catch (faults) {
      await lines.show(line)
      throw faults
    }
  }

  async function passes({ props }: VNode): Promise<boolean> {
    const path = [props!.name as FieldName].flat()
    const value = valueAt(form.value.model, path)
    const isRequired = props!.required !== undefined && props!.required !== false
    if (isRequired && (value == null || (value as string | unknown[]).length === 0)) return false
    const rules = fieldRules(form.value.rules, path, props!.rules as Rules)
    return !rules.length || !(await isWrong(path, value, rules))
  }

  const nothing = () => undefined
  form.value.addField?.(name, {
    namePath: () => [name],
    rules: () => [{}],
    validateRules: check,
    getMeta: () => ({
      name: [name],
      errors: [],
      warnings: [],
      touched: false,
      validating: false,
      validated: false,
    }),
    getValue: nothing,
    resetField: nothing,
    clearValidate: nothing,
  })
  onBeforeUnmount(() => form.value.removeField?.(name))
}

function formItems(node: unknown): VNode[] {
  if (Array.isArray(node)) return node.flatMap(formItems)
  if (!isVNode(node)) return []
  if (node.type === FieldItem) return node.props?.name == null ? [] : [node]
  return formItems(node.children)
}
