/*
 * Registers a cell's field with the surrounding form and draws its messages in plain elements with
 * the kit's class names. The form calls the registered field to check, reset or clear it, which
 * changes the rule faults. The control inside reports its own refusals through a separate context.
 * Both are merged into one list, which sets the status handed down to the control and the messages
 * drawn below it.
 */
import {
  useFormContext,
  useFormItemInputContextProvider,
  useNoStyleItemContextProvider,
} from 'antdv-next/dist/form/context'
import {
  computed,
  defineComponent,
  h,
  onBeforeUnmount,
  shallowReactive,
  shallowRef,
  type PropType,
} from 'vue'
import { ruleFaults } from '@/components/form/FieldChecks'
import { THEME_CLASS } from '@/theme'
import { fieldRules, valueAt, type Field, type FieldName, type Rules } from './cellFields'

/**
 * A form item in a cell. It looks and checks like the kit's, which draws fourteen components around its field, draws them all
 * three times at a key, and has the whole page laid out when it is mounted.
 */
export const LineFormItem = defineComponent({
  name: 'LineFormItem',
  props: {
    name: { type: [String, Number, Array] as PropType<FieldName>, required: true },
    rules: Array as PropType<Rules>,
  },
  setup(props, { slots }) {
    // The context is a ref that is read anew at each use, so a replaced model or rule set is
    // picked up.
    const form = useFormContext()
    const path = computed(() => [props.name].flat())
    const rules = computed(() => fieldRules(form.value.rules, path.value, props.rules))
    const faults = shallowRef<readonly string[]>([])
    /** What the field itself couldn't take. */
    const refusals = shallowReactive(new Map<string, readonly string[]>())
    /** A rule and the field may say the same. */
    const errors = computed(() => [...new Set([...faults.value, ...[...refusals.values()].flat()])])
    const isRequired = computed(() => rules.value.some((rule) => (rule as { required?: boolean }).required))

    const getValue = () => valueAt(form.value.model, path.value)

    function setFaults(found: readonly string[] = []): void {
      // A new array would trigger the shallow ref even with the same texts, so an unchanged result
      // is dropped here and causes no redraw.
      if (found.join('\n') !== faults.value.join('\n')) faults.value = found
    }

    // Runs the rules on the current value and replaces only the rule faults; what the control
    // refused stays in its own map, so passing rules don't wipe that message.
    async function check(): Promise<void> {
      const { validateMessages } = form.value
      const names = { label: path.value.join('.') }
      const results = await ruleFaults(
        path.value,
        getValue(),
        rules.value,
        { validateMessages },
        false,
        names,
      )
      const found = results.flatMap((result) => result.errors)
      setFaults(found)
      // The rejection tells the caller that the field failed; the messages are already set by
      // then.
      if (found.length) throw results
    }

    const field: Field = {
      namePath: () => path.value,
      getValue,
      rules: () => rules.value,
      validateRules: check,
      getMeta: () => ({
        name: path.value,
        errors: [...faults.value],
        warnings: [],
        touched: false,
        validating: false,
        validated: true,
      }),
      // Only the messages are dropped; the value in the model stays as it is.
      resetField: () => setFaults(),
      clearValidate: () => setFaults(),
      setFieldState: (state) => setFaults(state.errors),
    }
    const key = () => `form-item-${path.value.join('_')}`
    form.value.addField?.(key(), field)
    onBeforeUnmount(() => form.value.removeField?.(key()))

    // Controls are told apart by their joined names, so one that reports again replaces its
    // earlier errors, and one that goes takes its errors with it.
    useNoStyleItemContextProvider(({ errors, destroy }: Meta & { destroy?: boolean }, names) => {
      if (destroy) refusals.delete(names.join())
      else refusals.set(names.join(), errors)
    })
    // Computed, so the control below sees a new status as soon as either source of errors changes.
    useFormItemInputContextProvider(
      computed(() => ({
        isFormItemInput: true,
        status: errors.value.length ? 'error' : '',
        errors: errors.value as string[],
        warnings: [],
        hasFeedback: false,
        name: props.name,
      })),
    )

    return () => {
      const hasError = errors.value.length > 0
      const classes = [
        'ant-form-item ant-form-item-vertical ant-form-css-var',
        THEME_CLASS,
        isRequired.value && 'ant-form-item-is-required',
        hasError && 'ant-form-item-with-help ant-form-item-has-error',
      ]
      // The messages can serve as keys because the merged list holds no text twice.
      return h('div', { class: classes }, [
        h('div', { class: 'ant-form-item-control-input' }, [
          h('div', { class: 'ant-form-item-control-input-content' }, slots.default?.()),
        ]),
        hasError &&
          h(
            'div',
            { class: 'ant-form-item-explain ant-form-item-explain-connected' },
            errors.value.map((error) =>
              h('div', { key: error, class: 'ant-form-item-explain-error' }, error),
            ),
          ),
      ])
    }
  },
})

/**
 * Derived from the field's own getMeta, so the two can't drift apart.
 */
type Meta = ReturnType<Field['getMeta']>
