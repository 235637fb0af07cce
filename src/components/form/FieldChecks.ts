import { useFormContext, useFormContextProvider } from 'antdv-next/dist/form/context'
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
import type { Field } from '@/components/table/lineChecks'

const CHECK: InjectionKey<() => void> = Symbol('check')

/** Inside a form item: checks it, unless the form has only just been filled. */
export const useItemCheck = (): (() => void) => inject(CHECK, () => undefined)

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

    /** Runs while the item is set up, so the watcher ends with it. */
    function addField(key: string, field: Field): void {
      form.value.addField?.(key, field)
      const item = getCurrentInstance()
      if (!item) return
      const checkIf = (isDue: boolean) => {
        if (isDue || field.getMeta().errors.length) field.validateRules().catch(() => undefined)
      }
      provide(CHECK, () => checkIf(props.isInUse()))
      watch(field.getValue, () => checkIf(props.isInUse(item.subTree.el as Node | null)))
    }

    useFormContextProvider(computed(() => ({ ...form.value, addField })))
    return () => slots.default?.()
  },
})
