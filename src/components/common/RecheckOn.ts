import { useFormItemContext } from 'antdv-next/dist/form/context'
import { defineComponent, watch } from 'vue'

/** Inside a form item whose rules look at more than its own value: it is checked again when the rest changes. */
export default defineComponent({
  name: 'RecheckOn',
  props: { value: { type: null, required: true } },
  setup(props) {
    const item = useFormItemContext()
    watch(
      () => props.value,
      () => item?.triggerChange(),
    )
    return () => null
  },
})
