import { Tabs, type TabsProps } from 'antdv-next'
import { computed, defineComponent, h, shallowRef, watch, type PropType } from 'vue'

/** The kit's tabs, which would mount every pane at once. Ours is mounted when it is first shown, and then kept. */
const PaneTabs = defineComponent({
  name: 'PaneTabs',
  inheritAttrs: false,
  props: { activeKey: String, items: Array as PropType<NonNullable<TabsProps['items']>> },
  emits: ['update:activeKey'],
  setup(props, { attrs, slots, emit }) {
    const chosen = shallowRef<string>()
    const active = computed(() => props.activeKey ?? chosen.value ?? props.items?.[0]?.key)
    const shown = shallowRef<ReadonlySet<string | undefined>>(new Set())
    watch(
      active,
      (key) => {
        if (!shown.value.has(key)) shown.value = new Set([...shown.value, key])
      },
      { immediate: true, flush: 'sync' },
    )
    const items = computed(() =>
      props.items?.map((item) => ({ destroyOnHidden: !shown.value.has(item.key), ...item })),
    )
    const choose = (key: string) => {
      chosen.value = key
      emit('update:activeKey', key)
      ;(attrs.onChange as TabsProps['onChange'])?.(key)
    }
    /** A field in another pane is about to get the focus. */
    function reveal(event: Event): void {
      const pane = (event.target as Element).closest('.ant-tabs-tabpane')
      const key = props.items?.find((item) => pane?.id.endsWith(`-panel-${item.key}`))?.key
      if (!key || key === active.value) return
      event.preventDefault()
      choose(key)
    }
    return () =>
      h(
        Tabs,
        // By hovering, a tap on one of the hidden tabs would open their menu anew.
        {
          more: { trigger: ['click'] },
          ...attrs,
          items: items.value,
          activeKey: active.value,
          onChange: undefined,
          onReveal: reveal,
          'onUpdate:activeKey': choose,
        } as object,
        slots,
      )
  },
})

export default PaneTabs as unknown as typeof Tabs
