import type { PickerRef } from '@v-c/picker'
import { defineComponent, h, shallowRef, type Component } from 'vue'
import { useIsMobile } from '@/composables/useIsMobile'
import { dateOfText } from './zonedPickers'
import './mobilePicker.css'

/**
 * A picker that opens no keyboard on phones and fits their width. Its value is a text: a day such as 2027-01-31, unless
 * a `value-format` says otherwise.
 */
export function mobilePicker<Picker extends Component>(picker: Picker): Picker {
  return defineComponent({
    name: 'MobilePicker',
    inheritAttrs: false,
    setup(_, { attrs, slots, expose }) {
      const isMobile = useIsMobile()
      const inner = shallowRef<PickerRef>()
      const datesOf = rememberDates()

      expose({
        focus: (options?: FocusOptions) => inner.value?.focus(options),
        blur: () => inner.value?.blur(),
      })

      return () => {
        const { popupClassName, 'popup-class-name': popupClassKebab, classes, ...rest } = attrs
        const valueFormat = (attrs.valueFormat ?? attrs['value-format'] ?? 'YYYY-MM-DD') as string
        const showTime = attrs.showTime ?? attrs['show-time'] ?? false
        const withTime = isMobile.value && showTime !== false
        const popupClass = [popupClassName, popupClassKebab, withTime && 'mobile-datetime-popup']
          .filter(Boolean)
          .join(' ')

        const props: Record<string, unknown> = {
          ...rest,
          ref: inner,
          valueFormat,
          class: [attrs.class, withTime && 'mobile-datetime-input'],
          classes: popupClass ? withPopupClass(classes as PickerClasses, popupClass) : classes,
        }
        if (isMobile.value && !('input-read-only' in attrs)) props.inputReadOnly = attrs.inputReadOnly ?? true
        if ('value' in attrs) props.value = datesOf(attrs.value, valueFormat)
        return h(picker, props, slots)
      }
    },
  }) as unknown as Picker
}

interface PickerClasses {
  popup?: string | { root?: string }
}

function withPopupClass(classes: PickerClasses | undefined, added: string) {
  const popup = typeof classes?.popup === 'string' ? { root: classes.popup } : classes?.popup
  return { ...classes, popup: { ...popup, root: [popup?.root, added].filter(Boolean).join(' ') } }
}

/** The kit starts a half-made choice afresh when its value is another object, so equal texts give the same one. */
function rememberDates() {
  let known = ''
  let dates: unknown
  const toDate = (value: unknown, format: string) =>
    typeof value === 'string' ? dateOfText(value, format) : value

  return (value: unknown, format: string) => {
    if (typeof value !== 'string' && !Array.isArray(value)) return value
    const key = JSON.stringify([value, format])
    if (key !== known) {
      known = key
      dates = Array.isArray(value) ? value.map((item) => toDate(item, format)) : toDate(value, format)
    }
    return dates
  }
}
