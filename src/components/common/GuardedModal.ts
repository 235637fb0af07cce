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
    return () => h(Modal, { ...attrs, open: props.open, onOk }, slots)
  },
})

export default GuardedModal as unknown as typeof Modal
