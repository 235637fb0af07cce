import type { PickerRef } from '@v-c/picker'
import { useEventListener } from '@vueuse/core'
import {
  computed,
  defineComponent,
  h,
  onMounted,
  ref,
  shallowRef,
  watch,
  type Component,
  type FunctionalComponent,
  type InputHTMLAttributes,
  type PropType,
  type VNodeChild,
} from 'vue'
import { useIsMobile } from '@/composables/useIsMobile'
import { zonedDate, type ZonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { readDate, type DateKind } from './dateText'
import { reasonAgainst, stepOf, typeOf, type IsClosed } from './openDates'
import { useRefusal } from './refusal'
import { useTypedDates, type Dates } from './useTypedDates'
import { dateOfText } from './zonedPickers'

interface Options {
  kind?: DateKind
  isRange?: boolean
}

interface TimeChoice {
  format?: string
  defaultOpenValue?: ZonedDate
}

/** The kit names the end of a range. */
interface End {
  range?: 'start' | 'end'
}
const indexOf = ({ range }: End) => (range === 'end' ? 1 : 0)

const SHOWN = {
  date: 'YYYY-MM-DD',
  week: 'YYYY-MM-DD',
  datetime: 'YYYY-MM-DD HH:mm:ss',
  time: 'HH:mm:ss',
  month: 'YYYY-MM',
  quarter: 'YYYY-MM',
  year: 'YYYY',
} as const

const halfYearTo = (date: ZonedDate) => date.startOf('day').subtract(6, 'month')
const earliest = (one: ZonedDate, other: ZonedDate) => (one.isBefore(other) ? one : other)
const latest = (one: ZonedDate, other: ZonedDate) => (one.isBefore(other) ? other : one)

/**
 * A picker of the kit whose fields can be typed in. The kit takes one way to write a date, drops everything else and puts
 * the old date back. Here the text is the field's own: it is read when the user goes on, and what is no date, or none
 * that may be chosen, stays and says why. The page gets a date only once it is whole, and at once when the field is left,
 * so that the click that leaves it can save it. The kit merely shows the dates and its calendar.
 *
 * The value is a text in the `value-format`: a day such as 2027-01-31, unless the page says otherwise.
 */
export function typedPicker<Picker extends Component>(
  picker: Picker,
  { kind: ownKind, isRange = false }: Options = {},
): Picker {
  return defineComponent({
    name: 'TypedPicker',
    inheritAttrs: false,
    props: {
      value: { type: null, default: undefined },
      valueFormat: { type: String, default: 'YYYY-MM-DD' },
      format: { type: null, default: undefined },
      picker: { type: String as PropType<DateKind>, default: undefined },
      showTime: { type: [Boolean, Object] as PropType<boolean | TimeChoice>, default: undefined },
      allowClear: { type: [Boolean, Object], default: undefined },
      allowEmpty: { type: Array as PropType<boolean[]>, default: () => [] },
      disabledDate: { type: Function as PropType<IsClosed>, default: undefined },
      minDate: { type: Object as PropType<ZonedDate>, default: undefined },
      maxDate: { type: Object as PropType<ZonedDate>, default: undefined },
      disabled: { type: [Boolean, Array], default: undefined },
      open: { type: Boolean, default: undefined },
      status: { type: String, default: undefined },
      panelRender: { type: Function, default: undefined },
      /** Nobody means a past day here, as with a delivery: typed without a year, it is the next one. */
      ahead: Boolean,
    },
    emits: ['update:value', 'change', 'openChange', 'focus', 'blur'],
    setup(props, { attrs, emit, expose, slots }) {
      const isMobile = useIsMobile()
      const inner = shallowRef<PickerRef>()
      const inputs: HTMLInputElement[] = []
      const root = () => inputs[0]!.closest<HTMLElement>('.ant-picker')!
      expose({
        focus: (options?: FocusOptions) => inner.value?.focus(options),
        blur: () => inner.value?.blur(),
      })

      const active = ref(0)
      const isOpen = ref(false)
      /** Whether the user has gone over to the calendar. */
      let isChoosing = false

      const kind = computed(() => ownKind ?? (props.showTime ? 'datetime' : (props.picker ?? 'date')))
      const hasTime = () => kind.value === 'datetime' || kind.value === 'time'
      const shownFormat = computed(() => {
        if (typeof props.format === 'string') return props.format
        const time = typeof props.showTime === 'object' && props.showTime.format
        return time ? `YYYY-MM-DD ${time}` : SHOWN[kind.value]
      })

      /** The kit starts a half-made choice afresh when its value is another object, so equal texts give the same one. */
      const valueKey = computed(() => JSON.stringify(props.value ?? null))
      const stored = computed<Dates>(() =>
        [JSON.parse(valueKey.value) as string | null | (string | null)[]]
          .flat()
          .map((text) => (text ? dateOfText(text, props.valueFormat) : null)),
      )

      /** Typed without a time, a day gets the same one as by a click in the calendar. */
      function timeOfDay(end: number): string | undefined {
        const usual = typeof props.showTime === 'object' ? props.showTime.defaultOpenValue : undefined
        return (stored.value[end] ?? usual)?.format('HH:mm:ss')
      }

      /** From where on a day without a year is looked for; unless said here, it is the one nearest to today. */
      function firstMeant(end: number): ZonedDate | undefined {
        const today = zonedDate().startOf('day')
        if (props.ahead) return today
        const start = changes.value[0]!
        const isGiven = end && (start.by || start.text !== undefined)
        if (isGiven && dates.value[0])
          return latest(dates.value[0].startOf('year'), halfYearTo(dates.value[0]))
        // Lists and reports are mostly about the past, such as this year's first months in December.
        const looksBack = (isRange && !hasTime()) || kind.value === 'month'
        return looksBack ? earliest(today.startOf('year'), halfYearTo(today)) : undefined
      }

      const typed = useTypedDates({
        isRange,
        hasTime,
        stored: () => stored.value,
        read(text, end) {
          const date = readDate(text, kind.value, {
            time: timeOfDay(end),
            from: firstMeant(end),
            isOpen: (day) => !isClosed(day, { type: typeOf(kind.value) }),
          })
          // What isn't shown isn't stored.
          return date && hasTime() && !shownFormat.value.includes('s') ? date.startOf('minute') : date
        },
        reasonAgainst(date) {
          if (date) return reasonAgainst(date, isClosed, kind.value)
          if (date === null) return props.allowClear === false ? translate('common.rule.notEmpty') : undefined
          return translate('common.rule.notDate', { example: zonedDate().format(shownFormat.value) })
        },
        mayLack: (end) => Boolean(props.allowEmpty[end]),
        give(dates) {
          const texts = dates.map((date) => date && date.format(props.valueFormat))
          const value = isRange ? (texts.some(Boolean) ? texts : null) : texts[0]
          emit('update:value', value)
          emit('change', value)
        },
      })
      const { changes, dates, fault, finish, drop } = typed
      watch([valueKey, () => String(props.disabled)], drop, { flush: 'sync' })
      useRefusal(() => fault.value, root)
      watch(fault, (text) => root().toggleAttribute('data-refused', Boolean(text)), { flush: 'post' })

      function isClosed(date: ZonedDate, info: { type: string }): boolean {
        const unit = stepOf(kind.value)
        const { minDate, maxDate, disabledDate } = props
        return Boolean(
          disabledDate?.(date, info) ||
          (minDate && date.isBefore(minDate, unit)) ||
          (maxDate && date.isAfter(maxDate, unit)),
        )
      }

      function close() {
        if (!isOpen.value) return
        isOpen.value = false
        emit('openChange', false)
      }

      function onKeydown(event: KeyboardEvent, end: number, toKit: (event: KeyboardEvent) => void) {
        // An input method chooses its candidates with the same keys; Safari tells so only by the code.
        if (event.isComposing || event.keyCode === 229) return
        if (!typed.isTouched() || (event.key !== 'Enter' && event.key !== 'Escape')) return toKit(event)
        if (event.key === 'Escape') {
          drop()
          event.stopPropagation()
          return close()
        }
        const isSaving = event.ctrlKey || event.metaKey
        if (isRange && end === 0 && changes.value[0]!.text !== undefined && !isSaving) {
          event.preventDefault()
          return inputs[1]!.focus()
        }
        finish()
        close()
        if (fault.value && !isSaving) event.preventDefault()
      }

      /** The kit's own field, with a text of ours. */
      const TextField: FunctionalComponent<InputHTMLAttributes & { 'data-range'?: string }> = (own) => {
        const end = own['data-range'] === 'end' ? 1 : 0
        const { text, fault: reason } = changes.value[end]!
        return h('input', {
          ...own,
          ref: (element: unknown) => element && (inputs[end] = element as HTMLInputElement),
          value: text ?? own.value,
          'aria-invalid': reason ? true : undefined,
          onInput({ target }: Event) {
            isChoosing = false
            typed.type((target as HTMLInputElement).value, end)
          },
          onKeydown: (event: KeyboardEvent) => onKeydown(event, end, own.onKeydown!),
        })
      }
      TextField.inheritAttrs = false

      const listeners = {
        onCalendarChange(chosen: ZonedDate | Dates | null, _texts: unknown, { range }: End) {
          typed.choose([chosen].flat(), indexOf({ range }))
        },
        onChange(chosen: ZonedDate | Dates | null) {
          typed.choose([chosen].flat())
          finish()
        },
        onOpenChange(open: boolean) {
          isOpen.value = open
          emit('openChange', open)
          if (open) return
          // The kit doesn't tell of a click on the day that it shows already, which replaces the text as well.
          if (isChoosing) typed.dropTexts()
          // Whoever is in a field may be about to type the other date.
          const isTyping = inputs.includes(document.activeElement as HTMLInputElement)
          if (!isTyping || dates.value.every(Boolean)) finish()
        },
        onFocus(event: FocusEvent, info: End) {
          active.value = indexOf(info)
          // However the focus came, the next key begins a new date, as in a field reached by Tab; a fault is mended.
          const field = inputs.find((input) => input === event.target)
          if (field && !field.readOnly && changes.value[active.value]!.text === undefined) field.select()
          emit('focus', event, info)
        },
        onBlur(event: FocusEvent, info: unknown) {
          emit('blur', event, info)
          const to = event.relatedTarget as Element | null
          const calendar = to?.closest<HTMLElement>('.ant-picker-dropdown')
          isChoosing = Boolean(calendar)
          if (calendar) {
            calendar.onkeydown = ({ key }) => key === 'Escape' && drop()
          } else if (!to || !root().contains(to)) finish()
          else if (to !== event.target) typed.settle()
        },
      }

      onMounted(() => {
        useEventListener(inputs[0]!.form, 'reset', drop)
        // The kit would drop the label, and the two fields name only their ends.
        const label = attrs['aria-label']
        if (!isRange || !label) return
        root().setAttribute('role', 'group')
        root().setAttribute('aria-label', String(label))
      })

      /** What the fields show, which a phone's picker covers. */
      const headed = (panel: VNodeChild) => [
        h(
          'div',
          { class: 'range-head' },
          dates.value.map((date, end) =>
            h('span', { class: { active: end === active.value } }, date?.format(shownFormat.value)),
          ),
        ),
        panel,
      ]

      return () => {
        const { valueFormat: _, ahead: __, ...others } = props
        return h(
          picker,
          {
            ...attrs,
            ...others,
            ...listeners,
            ref: inner,
            value: isRange ? (dates.value.some(Boolean) ? dates.value : null) : dates.value[0],
            open: props.open ?? isOpen.value,
            status: fault.value ? 'error' : props.status,
            components: { input: TextField },
            ...(isRange && {
              order: false,
              panelRender: isMobile.value && hasTime() ? headed : props.panelRender,
            }),
          } as object,
          slots,
        )
      }
    },
  }) as unknown as Picker
}
