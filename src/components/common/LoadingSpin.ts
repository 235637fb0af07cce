import { Spin } from 'antdv-next'
import { defineComponent, h, type VNode } from 'vue'

/** The kit's spinner, which would have its whole content read aloud at every change. */
const LoadingSpin = defineComponent({
  name: 'LoadingSpin',
  inheritAttrs: false,
  setup(_, { attrs, slots }) {
    const silence = ({ el }: VNode) => (el as Element).removeAttribute('aria-live')
    return () => h(Spin, { ...attrs, onVnodeMounted: slots.default && silence }, slots)
  },
})

export default LoadingSpin as unknown as typeof Spin
