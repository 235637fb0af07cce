import { h, type FunctionalComponent } from 'vue'

interface Props {
  type?: 'checkbox' | 'radio'
  label: string
  checked: boolean
  isPartial?: boolean
  disabled?: boolean
  /** With the Shift key, it counts for all rows since the last one. */
  onTick: (checked: boolean, takesRange: boolean) => unknown
}

/** The kit's checkbox or radio button without its component, since there is one in every row. */
export const TickBox: FunctionalComponent<Props> = ({
  type = 'checkbox',
  label,
  checked,
  isPartial,
  disabled,
  onTick,
}) => {
  let takesRange = false
  const states = { checked, disabled, indeterminate: isPartial }
  const names = (of: string) =>
    Object.entries(states).map(([state, holds]) => holds && `ant-${type}${of}-${state}`)
  return h(
    'label',
    {
      class: [`ant-${type}-wrapper`, ...names('-wrapper')],
      onClick(event: MouseEvent) {
        // The row may take clicks itself.
        event.stopPropagation()
        if (event.target instanceof HTMLInputElement) {
          takesRange ||= event.shiftKey
          return
        }
        // Firefox hands no click with the Shift key on to the box.
        event.preventDefault()
        takesRange = event.shiftKey
        ;(event.currentTarget as HTMLElement).querySelector('input')!.click()
      },
    },
    h('span', { class: [`ant-${type}`, ...names('')] }, [
      h('input', {
        type,
        class: `ant-${type}-input`,
        'aria-label': label,
        checked,
        indeterminate: isPartial,
        disabled,
        onChange({ target }: Event) {
          const box = target as HTMLInputElement
          const isNow = box.checked
          // It shows what has been taken over, and nothing before.
          box.checked = checked
          onTick(isNow, takesRange)
          takesRange = false
        },
      }),
    ]),
  )
}
TickBox.props = ['type', 'label', 'checked', 'isPartial', 'disabled', 'onTick']
