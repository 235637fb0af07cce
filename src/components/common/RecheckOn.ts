import { defineComponent, watch } from 'vue'
import { useItemCheck } from '@/components/form/FieldChecks'

/** Inside a form item whose rules look at more than its own value: it is checked again when the rest changes. */
export default defineComponent({
  name: 'RecheckOn',
  props: { value: { type: null, required: true } },
  setup(props) {
    watch(() => props.value, useItemCheck())
    return () => null
  },
})
