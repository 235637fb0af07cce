import { Drawer } from 'antdv-next'
import { defineComponent, h } from 'vue'
import { useFocusReturn } from '@/composables/useFocusReturn'

/** The kit's drawer, which would leave the focus nowhere when it closes. */
const SideDrawer = defineComponent({
  name: 'SideDrawer',
  inheritAttrs: false,
  props: { open: Boolean },
  setup(props, { attrs, slots }) {
    useFocusReturn(() => props.open)
    let isNeeded = false
    return () => (isNeeded ||= props.open) && h(Drawer, { ...attrs, open: props.open }, slots)
  },
})

export default SideDrawer as unknown as typeof Drawer
