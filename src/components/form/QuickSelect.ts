import { Select, type SelectProps, type TreeSelectProps } from 'antdv-next'
import { useDisabledContext } from 'antdv-next/config-provider/DisabledContext'
import { useFormItemInputContext } from 'antdv-next/dist/form/context'
import {
  defineComponent,
  h,
  nextTick,
  onBeforeUnmount,
  ref,
  shallowRef,
  type Component,
  type PropType,
  type VNode,
} from 'vue'
import { THEME_CLASS } from '@/theme'

/** What the kit's select offers, though its types don't say so. */
interface Focusable {
  focus: () => void
  blur: () => void
}

/** A pointer that rests this long wants something here; one that only passes doesn't. */
const REST = 80

/**
 * The kit's select for documents with many lines: it looks like one from the start and becomes one when the user comes
 * to it. Takes everything that a single select with a list of options takes.
 */
const QuickSelect = defineComponent({
  name: 'QuickSelect',
  inheritAttrs: false,
  props: {
    /** Another select of the kit, such as the tree select; its value must carry the label. */
    control: Object as PropType<Component>,
  },
  setup(props, { attrs, slots, expose }) {
    const select = shallowRef<Focusable | null>(null)
    const isReal = ref(false)
    const formDisabled = useDisabledContext()
    const formItem = useFormItemInputContext()
    let resting: ReturnType<typeof setTimeout> | undefined

    function becomeReal(): void {
      clearTimeout(resting)
      isReal.value = true
    }

    /** Answers the real select's input. */
    async function enter(): Promise<HTMLInputElement> {
      becomeReal()
      await nextTick()
      select.value?.focus()
      return document.activeElement as HTMLInputElement
    }

    async function open(): Promise<void> {
      const input = await enter()
      input.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
    }

    /** Scanners and scripts may write before the select has taken over. */
    async function passOn({ target }: Event): Promise<void> {
      const text = (target as HTMLInputElement).value
      const input = await enter()
      input.value = text
      input.dispatchEvent(new Event('input', { bubbles: true }))
    }

    onBeforeUnmount(() => clearTimeout(resting))
    expose({ focus: enter, blur: () => select.value?.blur() })

    function picture(): VNode {
      const {
        class: className,
        style,
        id,
        value,
        options,
        placeholder,
        size,
        ...given
      } = attrs as SelectProps & Record<string, unknown>
      const label = labelOf(value, options)
      const isDisabled = given.disabled == null ? formDisabled.value : given.disabled !== false
      const classes = [
        'ant-select ant-select-outlined ant-select-single ant-select-show-arrow ant-select-css-var',
        THEME_CLASS,
        formItem.value.isFormItemInput && 'ant-select-in-form-item',
        size === 'small' && 'ant-select-sm',
        size === 'large' && 'ant-select-lg',
        isDisabled && 'ant-select-disabled',
        formItem.value.status && `ant-select-status-${formItem.value.status}`,
        className,
      ]
      const live = !isDisabled && {
        onPointerenter: () => (resting = setTimeout(becomeReal, REST)),
        onPointerleave: () => clearTimeout(resting),
        // The kit's own list opens on the press; here the press would hit what is being replaced.
        onMousedown: (event: MouseEvent) => event.preventDefault(),
        onClick: open,
      }
      return h('div', { class: classes, style, ...live }, [
        h('div', { class: ['ant-select-content', label && 'ant-select-content-has-value'], title: label }, [
          label ?? h('div', { class: 'ant-select-placeholder' }, placeholder as string),
          h('input', {
            id,
            class: 'ant-select-input',
            role: 'combobox',
            'aria-expanded': false,
            'aria-haspopup': 'listbox',
            'aria-label': given['aria-label'],
            'aria-description': label,
            autocomplete: 'off',
            disabled: isDisabled,
            onFocus: enter,
            onInput: passOn,
          }),
        ]),
        h('div', { class: 'ant-select-suffix' }, [ARROW()]),
      ])
    }

    return () => (isReal.value ? h(props.control ?? Select, { ...attrs, ref: select }, slots) : picture())
  },
})

const ARROW = () =>
  h('span', { class: 'anticon' }, [
    h(
      'svg',
      { width: '1em', height: '1em', fill: 'currentColor', viewBox: '64 64 896 896', 'aria-hidden': true },
      [
        h('path', {
          d: 'M884 256h-75c-5.1 0-9.9 2.5-12.9 6.6L512 654.2 227.9 262.6c-3-4.1-7.8-6.6-12.9-6.6h-75c-6.5 0-10.3 7.4-6.5 12.7l352.6 486.1c12.8 17.6 39 17.6 51.7 0l352.6-486.1c3.9-5.3.1-12.7-6.4-12.7z',
        }),
      ],
    ),
  ])

function labelOf(value: unknown, options: SelectProps['options']): string | undefined {
  if (value == null) return undefined
  const option =
    typeof value === 'object' ? (value as { label?: unknown }) : options?.find((each) => each.value === value)
  return String(option?.label ?? value)
}

type TreeProps = Pick<TreeSelectProps, 'treeData' | 'treeDefaultExpandAll'>
type KitSelect = InstanceType<typeof Select> & { $props: TreeProps & { control?: Component } }

export default QuickSelect as unknown as new () => KitSelect & Focusable
