import { Modal } from 'antdv-next'
import { customRef, defineComponent, h, shallowRef, watch, type PropType } from 'vue'
import { focusFirstField } from '@/components/form/formFocus'
import { useRestingFields } from '@/components/form/restingFields'
import { provideCover } from '@/composables/inputScope'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { useFocusReturn } from '@/composables/useFocusReturn'
import { watchFields } from './fieldChanges'

const read = <Value>(get: () => Value) => customRef<Value>(() => ({ get, set: () => undefined }))

/**
 * The kit's modal, whose OK would still work while it closes. Once something in it was typed or chosen, a click beside it
 * does nothing, and every other way out asks first.
 */
const GuardedModal = defineComponent({
  name: 'GuardedModal',
  inheritAttrs: false,
  props: {
    open: Boolean,
    /**
     * Whether it holds unsaved input; without it, its fields tell. False suits pickers, fields that only filter what is
     * shown, and what guards itself.
     */
    dirty: { type: Boolean as PropType<boolean | undefined>, default: undefined },
  },
  emits: ['ok', 'cancel', 'update:open'],
  setup(props, { attrs, slots, emit }) {
    const body = shallowRef<HTMLElement | null>(null)
    const fields = watchFields()
    const inputs = provideCover(() => props.open)
    const isDirty = () => props.open && (props.dirty ?? fields.isChanged())
    const isBusy = () => props.open && Boolean(attrs.confirmLoading ?? attrs['confirm-loading'])
    const mayClose = useDirtyGuard(read(isDirty), read(isBusy), close)
    useFocusReturn(() => props.open)
    useRestingFields(body, isBusy)

    watch(
      () => props.open,
      async (isOpen) => {
        fields.forget()
        if (!isOpen) return
        // The kit takes the focus first, to the button that closes.
        await new Promise(requestAnimationFrame)
        if (!body.value || body.value.contains(document.activeElement) || focusFirstField(body.value)) return
        const ok = body.value.parentElement?.querySelector(
          '.ant-modal-footer .ant-btn-primary:not(:disabled)',
        )
        ;((ok ?? body.value) as HTMLElement).focus()
      },
      { flush: 'post', immediate: true },
    )

    function close(event?: Event): void {
      emit('cancel', event)
      emit('update:open', false)
    }

    /** What has been sent would close or change the next thing that the modal opens for. */
    async function leave(event: Event): Promise<void> {
      if (isBusy()) return
      if (!isDirty() || ((await mayClose()) && props.open)) close(event)
    }

    /** The second click of the double click that opened the modal meets the space around it, too. */
    function keepOpen(event: MouseEvent): void {
      const isBeside = event.target === event.currentTarget
      if (isBeside && (event.detail > 1 || isDirty())) event.stopImmediatePropagation()
    }

    /** The field that is typed into keeps the focus then. */
    function keepFocus(event: MouseEvent): void {
      if (event.target === event.currentTarget && isDirty()) event.preventDefault()
    }

    const wrapProps = { onClickCapture: keepOpen, onMousedownCapture: keepFocus }
    const bodyProps = {
      ref: body,
      tabindex: -1,
      style: { outline: 'none' },
      onPointerdownCapture: fields.note,
      onMousedownCapture: fields.note,
      onKeydownCapture: fields.note,
      onInputCapture: fields.note,
    }
    const isAgreeing = shallowRef(false)
    /** What was typed last may still be looked up. */
    async function agree(event: MouseEvent): Promise<void> {
      if (isAgreeing.value) return
      isAgreeing.value = inputs.isFilling()
      const isStillWanted = !isAgreeing.value || (await inputs.filled())
      isAgreeing.value = false
      if (isStillWanted && props.open && !inputs.showRefusal()) emit('ok', event)
    }
    /** A page has several dialogs, and most are never opened. */
    let isNeeded = false
    return () =>
      (isNeeded ||= props.open) &&
      h(
        Modal,
        {
          wrapProps,
          bodyProps: { ...bodyProps, inert: isBusy() },
          ...attrs,
          open: props.open,
          ...(isAgreeing.value && { confirmLoading: true }),
          ...(isBusy() && { cancelButtonProps: { disabled: true } }),
          onOk: agree,
          onCancel: leave,
        } as object,
        slots,
      )
  },
})

export default GuardedModal as unknown as new () => InstanceType<typeof Modal> & {
  $props: { dirty?: boolean }
}
