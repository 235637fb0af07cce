import { Drawer } from 'antdv-next'
import { computed, defineComponent, h } from 'vue'
import { provideCover } from '@/composables/inputScope'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { useFocusReturn } from '@/composables/useFocusReturn'

/** The kit's drawer, which would leave the focus nowhere when it closes, and throw away what was typed. */
const SideDrawer = defineComponent({
  name: 'SideDrawer',
  inheritAttrs: false,
  props: {
    open: Boolean,
    /** Whether it holds unsaved input: every way out then asks first. */
    dirty: Boolean,
  },
  emits: ['close', 'update:open'],
  setup(props, { attrs, slots, emit }) {
    provideCover(() => props.open)
    useFocusReturn(() => props.open)
    const isDirty = computed(() => props.open && props.dirty)
    const mayClose = useDirtyGuard(
      isDirty,
      computed(() => false),
      close,
    )

    function close(event?: Event): void {
      emit('close', event)
      emit('update:open', false)
    }

    async function leave(event: Event): Promise<void> {
      if (!isDirty.value || ((await mayClose()) && props.open)) close(event)
    }

    let isNeeded = false
    return () =>
      (isNeeded ||= props.open) && h(Drawer, { ...attrs, open: props.open, onClose: leave } as object, slots)
  },
})

export default SideDrawer as unknown as new () => InstanceType<typeof Drawer> & {
  $props: { dirty?: boolean }
}
