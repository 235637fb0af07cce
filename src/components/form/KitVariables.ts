import useNumberStyle from 'antdv-next/dist/input-number/style/index'
import useSelectStyle from 'antdv-next/dist/select/style/index'
import { computed, defineComponent } from 'vue'

/**
 * The kit writes the CSS variables of a component while one is on the page. Our light select and number input look like
 * the kit's without being one, so the frame keeps the variables there.
 */
export default defineComponent({
  name: 'KitVariables',
  setup() {
    const keep = (use: typeof useSelectStyle, name: string) =>
      use(
        computed(() => name),
        computed(() => `${name}-css-var`),
      )
    keep(useSelectStyle, 'ant-select')
    keep(useNumberStyle, 'ant-input-number')
    return () => null
  },
})
