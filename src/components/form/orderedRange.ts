import type { PickerRef } from '@v-c/picker'
import { defineComponent, h, onMounted, shallowRef, type Component, type VNodeChild } from 'vue'
import { useIsMobile } from '@/composables/useIsMobile'
import type { ZonedDate } from '@/utils/date'
import { dateOfText } from './zonedPickers'

type End = 'start' | 'end'
type Dates = (ZonedDate | null)[]

/**
 * The kit brings a range into order by swapping its ends, so that whoever moves the start behind the old end gets days
 * that nobody chose. Here the end that was chosen stays, and the other one moves along.
 */
export function orderedRange<Picker extends Component>(picker: Picker): Picker {
  return defineComponent({
    name: 'OrderedRange',
    inheritAttrs: false,
    emits: ['update:value', 'change', 'calendarChange', 'focus', 'openChange'],
    setup(_, { attrs, emit, expose, slots }) {
      const isMobile = useIsMobile()
      const inner = shallowRef<PickerRef>()
      expose({
        focus: (options?: FocusOptions) => inner.value?.focus(options),
        blur: () => inner.value?.blur(),
      })

      // The kit would drop the label, and the two fields name only their ends.
      onMounted(() => {
        const label = attrs['aria-label']
        const element = inner.value?.nativeElement
        if (!label || !element) return
        element.setAttribute('role', 'group')
        element.setAttribute('aria-label', String(label))
      })

      /** What the fields show, which a phone's picker covers. */
      const shown = shallowRef<Dates>([])
      const active = shallowRef<End>('start')
      const chosen = new Set<End>()
      let lastChosen: End = 'start'

      const hasTime = () => (attrs.showTime ?? attrs['show-time'] ?? false) !== false
      const valueFormat = () => (attrs.valueFormat ?? attrs['value-format']) as string | undefined
      const datesOf = (values: unknown): Dates =>
        Array.isArray(values)
          ? values.map((value) => (typeof value === 'string' ? dateOfText(value, valueFormat()) : value))
          : []

      function inOrder(values: unknown) {
        const [start, end] = datesOf(values)
        if (!start || !end || !start.isAfter(end)) return values
        const [oldStart, oldEnd] = datesOf(attrs.value)
        const length = oldStart && oldEnd ? oldEnd.diff(oldStart) : 0
        // Two days can be clicked in any order; a time before the other one is no such thing.
        const dates =
          chosen.size === 2 && !hasTime()
            ? [end, start]
            : lastChosen === 'start'
              ? [start, start.add(length)]
              : [end.subtract(length), end]
        return dates.map((date) => (valueFormat() ? date.format(valueFormat()) : date))
      }

      const listeners = {
        'onUpdate:value': (values: unknown) => emit('update:value', inOrder(values)),
        onChange: (values: unknown) => emit('change', inOrder(values)),
        onCalendarChange(values: unknown, texts: unknown, info: { range: End }) {
          lastChosen = info.range
          chosen.add(info.range)
          shown.value = datesOf(values)
          emit('calendarChange', values, texts, info)
        },
        onFocus(event: FocusEvent, info: { range: End }) {
          active.value = info.range
          emit('focus', event, info)
          // Going on to the other end, the kit has taken the first one.
          const dates = inOrder(shown.value)
          if (info.range === lastChosen || dates === shown.value) return
          shown.value = datesOf(dates)
          emit('update:value', dates)
          emit('change', dates)
        },
        onOpenChange(open: boolean) {
          chosen.clear()
          shown.value = datesOf(attrs.value)
          emit('openChange', open)
        },
      }

      const headed = (panel: VNodeChild) => [
        h(
          'div',
          { class: 'range-head' },
          (['start', 'end'] as const).map((end, index) =>
            h(
              'span',
              { class: { active: end === active.value } },
              shown.value[index]?.format(
                typeof attrs.format === 'string' ? attrs.format : 'YYYY-MM-DD HH:mm',
              ),
            ),
          ),
        ),
        panel,
      ]

      return () => {
        const panelRender = isMobile.value && hasTime() ? headed : attrs.panelRender
        return h(picker, { ...attrs, ...listeners, panelRender, order: false, ref: inner }, slots)
      }
    },
  }) as unknown as Picker
}
