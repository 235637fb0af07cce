/*
 * Wraps a picker and rewrites its attributes at each render, before they reach the inner one. On
 * phones the input becomes read-only unless the caller decides otherwise, and a picker with a time
 * gets classes for its narrower layout. Slots pass through, and focus and blur are handed to the
 * inner picker.
 */
import type { PickerRef } from '@v-c/picker'
import { defineComponent, h, shallowRef, type Component } from 'vue'
import { useIsMobile } from '@/composables/useIsMobile'
import './mobilePicker.css'

/** A picker that opens no keyboard on phones and fits their width. */
export function mobilePicker<Picker extends Component>(picker: Picker): Picker {
  return defineComponent({
    name: 'MobilePicker',
    inheritAttrs: false,
    setup(_, { attrs, slots, expose }) {
      const isMobile = useIsMobile()
      const inner = shallowRef<PickerRef>()

      expose({
        focus: (options?: FocusOptions) => inner.value?.focus(options),
        blur: () => inner.value?.blur(),
      })

      return () => {
        // Attributes keep the spelling that the caller used, so both are looked up; the popup
        // classes leave the rest here and come back merged into classes.
        const { popupClassName, 'popup-class-name': popupClassKebab, classes, ...rest } = attrs
        const showTime = attrs.showTime ?? attrs['show-time'] ?? false
        const withTime = isMobile.value && showTime !== false
        const popupClass = [popupClassName, popupClassKebab, withTime && 'mobile-datetime-popup']
          .filter(Boolean)
          .join(' ')

        const props: Record<string, unknown> = {
          ...rest,
          ref: inner,
          class: [attrs.class, withTime && 'mobile-datetime-input'],
          classes: popupClass ? withPopupClass(classes as PickerClasses, popupClass) : classes,
        }
        // The kebab spelling is still in the rest, so setting a default beside it would contradict
        // the caller.
        if (isMobile.value && !('input-read-only' in attrs)) props.inputReadOnly = attrs.inputReadOnly ?? true
        return h(picker, props, slots)
      }
    },
  }) as unknown as Picker
}

interface PickerClasses {
  popup?: string | { root?: string }
}

/**
 * Keeps what the caller gave in either form: popup "c" with "b" added becomes a root of "c b".
 */
function withPopupClass(classes: PickerClasses | undefined, added: string) {
  const popup = typeof classes?.popup === 'string' ? { root: classes.popup } : classes?.popup
  return { ...classes, popup: { ...popup, root: [popup?.root, added].filter(Boolean).join(' ') } }
}
