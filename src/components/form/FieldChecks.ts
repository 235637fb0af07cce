import { useFormContext, useFormContextProvider } from 'antdv-next/dist/form/context'
import { validateRules } from 'antdv-next/dist/form/utils/validateUtil'
import {
  computed,
  defineComponent,
  getCurrentInstance,
  inject,
  provide,
  watch,
  type InjectionKey,
  type PropType,
} from 'vue'
import type { Field } from '@/components/table/cellFields'
import { useInputScope } from '@/composables/inputScope'

type Check = Parameters<typeof validateRules>

/** What each rule has against a value; the kit rejects with it even where that is nothing. */
export const ruleFaults = (...check: Check): Promise<{ errors: string[] }[]> =>
  validateRules(...check).catch((found) => found)

const CHECK: InjectionKey<() => void> = Symbol('check')

/** Inside a form item: checks it, unless the form has only just been filled. */
export const useItemCheck = (): (() => void) => inject(CHECK, () => undefined)

/** Whether a rule has anything against a value, without marking its field. */
export async function isWrong(path: Check[0], value: unknown, rules: Check[2]): Promise<boolean> {
  const results = await ruleFaults(path, value, rules, {}, false)
  return results.some(({ errors }) => errors.length > 0)
}

/**
 * Around the items of a form whose kit checks nothing by itself. It would mark each field that the program has emptied or
 * filled, before anybody has been there. What was marked already is looked at again after every change.
 */
export const FieldChecks = defineComponent({
  name: 'FieldChecks',
  props: {
    /** Whether the user was last in this element; without one, whether they were in any field. */
    isInUse: { type: Function as PropType<(element?: Node | null) => boolean>, required: true },
  },
  setup(props, { slots }) {
    const form = useFormContext()
    const scope = useInputScope()

    /** Runs while the item is set up, so the watcher ends with it. */
    function addField(key: string, field: Field): void {
      form.value.addField?.(key, field)
      const item = getCurrentInstance()
      if (!item) return
      const hasFault = () => isWrong(field.namePath(), field.getValue(), (field.rules?.() ?? []) as Check[2])
      // The kit draws an item twice for each check, so it is only told of those that find something.
      const checkIf = async (isDue: boolean) => {
        if (!field.getMeta().errors.length && !(isDue && (await hasFault()))) return
        field.validateRules().catch(() => undefined)
      }
      provide(CHECK, () => checkIf(props.isInUse()))
      // What is emptied while its new value is looked up lacks nothing yet.
      watch(field.getValue, async () => {
        if (scope.isFilling() && !(await scope.filled())) return
        void checkIf(props.isInUse(item.subTree.el as Node | null))
      })
    }

    useFormContextProvider(computed(() => ({ ...form.value, addField })))
    return () => slots.default?.()
  },
})
