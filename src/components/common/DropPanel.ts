import {
  cloneVNode,
  Comment,
  defineComponent,
  Fragment,
  h,
  nextTick,
  onBeforeUnmount,
  shallowRef,
  useModel,
  watch,
  type PropType,
  type VNode,
} from 'vue'
import './dropPanel.css'

const GAP = 4
const MARGIN = 8
/** A pointer that only passes opens nothing, and one that strays on its way into the panel closes nothing. */
const REST = { opening: 100, closing: 200 }

export interface DropPanelHandle {
  show: (takesFocus: boolean, at?: { x: number; y: number }) => void
  close: () => void
}

const FOCUSABLE = ':is(a[href], button, input):not(:disabled)'

/**
 * A button (the slot's one element) and a panel that opens below it. The panel stands right behind its button, so that the
 * Tab key finds it there and an open dialog counts it as its own; the browser's top layer keeps it above everything.
 */
const DropPanel = defineComponent({
  name: 'DropPanel',
  inheritAttrs: false,
  props: {
    open: Boolean,
    /** Opens also when the pointer rests on the button. */
    hover: Boolean,
    disabled: Boolean,
    placement: { type: String as PropType<'bottomLeft' | 'bottomRight'>, default: 'bottomLeft' },
    role: { type: String as PropType<'dialog' | 'menu'>, default: 'dialog' },
    /** Names the panel; without it the button does. */
    label: String,
  },
  emits: { 'update:open': (_open: boolean) => true },
  setup(props, { attrs, expose, slots }) {
    const isOpen = useModel(props, 'open')
    const panel = shallowRef<HTMLElement | null>(null)
    const button = shallowRef<HTMLElement | null>(null)
    /** Where a context menu was asked for. */
    let point: { x: number; y: number } | undefined
    let opener: HTMLElement | null = null
    let isByPointer = false
    let resting: ReturnType<typeof setTimeout> | undefined

    function show(takesFocus: boolean, at?: { x: number; y: number }) {
      clearTimeout(resting)
      if (props.disabled) return
      point = at
      opener = at ? (document.activeElement as HTMLElement | null) : button.value
      isOpen.value = true
      if (takesFocus) void nextTick(() => panel.value?.querySelector<HTMLElement>(FOCUSABLE)?.focus())
    }

    function close() {
      clearTimeout(resting)
      if (panel.value?.contains(document.activeElement)) opener?.focus({ preventScroll: true })
      isOpen.value = false
    }

    /** Enter, the space bar and screen readers click without a pointer. */
    function onClick({ detail }: MouseEvent) {
      // The second click of the double click that opened it.
      if (isOpen.value && detail > 1) return
      const isPinned = isOpen.value && !isByPointer
      isByPointer = false
      if (isPinned) close()
      else show(detail === 0)
    }

    function onKeydown(event: KeyboardEvent) {
      if (event.key !== 'ArrowDown') return
      event.preventDefault()
      show(true)
    }

    function onPointerenter({ pointerType }: PointerEvent) {
      clearTimeout(resting)
      if (pointerType !== 'mouse' || isOpen.value) return
      resting = setTimeout(() => {
        isByPointer = true
        show(false)
      }, REST.opening)
    }

    function onPointerleave() {
      clearTimeout(resting)
      if (isByPointer) resting = setTimeout(close, REST.closing)
    }

    function place() {
      const element = panel.value
      const from = point ? new DOMRect(point.x, point.y) : button.value?.getBoundingClientRect()
      if (!element || !from) return
      const { offsetWidth, offsetHeight } = element
      const start = props.placement === 'bottomRight' && !point ? from.right - offsetWidth : from.left
      const below = from.bottom + GAP
      const above = from.top - GAP - offsetHeight
      const fitsBelow = below + offsetHeight + MARGIN <= innerHeight || above < MARGIN
      element.style.left = `${Math.max(MARGIN, Math.min(start, innerWidth - offsetWidth - MARGIN))}px`
      element.style.top = `${fitsBelow ? Math.max(MARGIN, Math.min(below, innerHeight - offsetHeight - MARGIN)) : above}px`
    }

    const isInside = ({ target }: Event) =>
      target instanceof Node && Boolean(panel.value?.contains(target) || button.value?.contains(target))

    /** Escape closes this and nothing around it. */
    function onEscape(event: KeyboardEvent) {
      if (event.key !== 'Escape' || event.isComposing) return
      event.stopImmediatePropagation()
      event.preventDefault()
      close()
    }

    function onPress(event: PointerEvent) {
      if (!isInside(event)) close()
    }

    function onScroll(event: Event) {
      if (!isInside(event)) place()
    }

    function listen(isListening: boolean) {
      const change = isListening ? window.addEventListener : window.removeEventListener
      change('keydown', onEscape as EventListener, true)
      change('pointerdown', onPress as EventListener, true)
      change('scroll', onScroll, true)
      change('resize', place)
    }

    watch(
      isOpen,
      (opened) => {
        listen(opened)
        if (!opened) isByPointer = false
        // Older browsers have no top layer; there the panel is merely fixed.
        else panel.value?.showPopover?.()
        place()
      },
      { flush: 'post' },
    )
    onBeforeUnmount(() => {
      clearTimeout(resting)
      listen(false)
    })

    expose({ show, close } satisfies DropPanelHandle)

    const remember = (drawn: unknown) => {
      const element = (drawn as { $el?: unknown } | null)?.$el ?? drawn
      button.value = element instanceof HTMLElement ? element : null
    }

    return () => {
      const trigger = soleElement(slots.default?.())
      const pointer = props.hover && { onPointerenter, onPointerleave }
      return [
        trigger &&
          cloneVNode(
            trigger,
            {
              ...attrs,
              ...pointer,
              ref: remember as never,
              'aria-haspopup': props.role,
              'aria-expanded': isOpen.value,
              onClick,
              onKeydown,
            },
            true,
          ),
        isOpen.value &&
          h(
            'div',
            {
              ref: panel,
              class: 'drop-panel',
              popover: 'manual',
              // A press on its text keeps the focus inside.
              tabindex: -1,
              role: props.role,
              'aria-label': props.label ?? (trigger?.props?.['aria-label'] as string | undefined),
              ...pointer,
              onClick: (event: MouseEvent) => event.stopPropagation(),
              onFocusout: ({ relatedTarget }: FocusEvent) => {
                if (relatedTarget && !panel.value?.contains(relatedTarget as Node)) isOpen.value = false
              },
            },
            slots.content?.({ close }),
          ),
      ]
    }
  },
})

/** Slots that are handed on arrive wrapped. */
function soleElement(nodes: VNode[] = []): VNode | undefined {
  const found = nodes.find(({ type }) => type !== Comment)
  return found?.type === Fragment ? soleElement(found.children as VNode[]) : found
}

export default DropPanel
