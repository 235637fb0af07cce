import { Modal } from 'antdv-next'
import { defineComponent, h } from 'vue'

/** The kit's modal, whose OK would still work while it closes. */
const GuardedModal = defineComponent({
  name: 'GuardedModal',
  inheritAttrs: false,
  props: { open: Boolean },
  emits: ['ok'],
  setup(props, { attrs, slots, emit }) {
    const onOk = (event: MouseEvent) => props.open && emit('ok', event)
    const wrapProps = { onClickCapture: keepOpen }
    return () => h(Modal, { wrapProps, ...attrs, open: props.open, onOk }, slots)
  },
})

/** The second click of the double click that opened the modal meets the space around it, which closes it. */
function keepOpen(event: MouseEvent): void {
  if (event.detail > 1 && event.target === event.currentTarget) event.stopImmediatePropagation()
}

export default GuardedModal as unknown as typeof Modal
