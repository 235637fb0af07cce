import { DownOutlined, EllipsisOutlined } from '@antdv-next/icons'
import {
  defineComponent,
  h,
  inject,
  onBeforeUnmount,
  onMounted,
  onUpdated,
  provide,
  ref,
  shallowRef,
  watch,
  type InjectionKey,
  type PropType,
  type Ref,
  type VNodeChild,
} from 'vue'
import DropMenu, { type DropMenuEntry, type DropMenuItem } from '@/components/common/DropMenu.vue'
import TextButton from '@/components/common/TextButton'
import { translate } from '@/utils/i18n'
import { TABLE_PARTS } from './tableParts'

interface Row {
  /** The buttons that stand in the menu. */
  spare: Readonly<Ref<readonly HTMLElement[]>>
  /** Whether the page gives it a menu. */
  hasMenu: Ref<boolean>
}
const ROW: InjectionKey<Row> = Symbol('row')

/**
 * A row's buttons. With more than a few, the first ones stand in the row and the others in a menu, whatever their width: so
 * each is at the same place at every visit. The menu presses them, so that they work as they would in sight.
 */
export const RowActions = defineComponent({
  name: 'RowActions',
  props: { buttons: { type: null as unknown as PropType<VNodeChild>, required: true } },
  setup(props) {
    const { buttonsInRow } = inject(TABLE_PARTS)!
    const element = shallowRef<HTMLElement>()
    const spare = shallowRef<readonly HTMLElement[]>([])
    const hasMenu = ref(false)
    provide(ROW, { spare, hasMenu })

    function sortOut(): void {
      const buttons = [
        ...element.value!.querySelectorAll<HTMLElement>(':scope > :is(button, a):not([aria-haspopup])'),
      ]
      // A menu of a single entry would save nothing.
      const isFew = buttons.length + Number(hasMenu.value) <= buttonsInRow.value + 1
      const next = isFew ? [] : buttons.slice(buttonsInRow.value)
      if (next.length === spare.value.length && next.every((button, at) => button === spare.value[at])) return
      for (const button of spare.value) delete button.dataset.spare
      // A wide table has room for one more.
      const hasSpareRoom = next.length > (hasMenu.value ? 0 : 2)
      next.forEach((button, at) => (button.dataset.spare = hasSpareRoom && at === 0 ? 'narrow' : 'always'))
      spare.value = next
    }
    onMounted(sortOut)
    onUpdated(sortOut)
    watch(buttonsInRow, sortOut, { flush: 'post' })

    const more = () => {
      const name = translate('common.action.more')
      const button = () =>
        h('button', { type: 'button', class: 'text-button more-actions', title: name, 'aria-label': name }, [
          h(EllipsisOutlined, { 'aria-hidden': true }),
        ])
      return h(DropMenu, { menu: menuOf(spare), trigger: ['click'], placement: 'bottomRight' }, button)
    }
    return () =>
      h('div', { ref: element, class: 'row-actions' }, [
        props.buttons,
        spare.value.length && !hasMenu.value ? more() : undefined,
      ])
  },
})

/** A row's menu of rarer actions; the buttons for which the table has no room stand in front of them. */
export const RowMenu = defineComponent({
  name: 'RowMenu',
  props: {
    items: { type: Array as PropType<readonly DropMenuEntry[]>, required: true },
    text: String,
  },
  emits: { choose: (_key: string) => true },
  setup(props, { emit }) {
    const row = inject(ROW, undefined)
    if (row) {
      row.hasMenu.value = true
      onBeforeUnmount(() => (row.hasMenu.value = false))
    }
    return () => {
      const menu = menuOf(
        row?.spare,
        () => props.items,
        (key) => emit('choose', key),
      )
      return h(DropMenu, { menu, trigger: ['click'], placement: 'bottomRight' }, () =>
        h(TextButton, { class: 'row-menu' }, () => [
          props.text ?? translate('common.action.more'),
          ' ',
          h(DownOutlined, { 'aria-hidden': true }),
        ]),
      )
    }
  },
})

const SPARE = 'spare '

/** Its items are made when it opens. */
function menuOf(
  spare?: Row['spare'],
  own: () => readonly DropMenuEntry[] = () => [],
  choose?: (key: string) => void,
) {
  const buttons = spare?.value ?? []
  return {
    get items() {
      const isInRow = Boolean(buttons[0]?.offsetWidth)
      return [...buttons.map(menuItem).slice(isInRow ? 1 : 0), ...own()]
    },
    onClick({ key }: { key: string }) {
      if (key.startsWith(SPARE)) buttons[Number(key.slice(SPARE.length))]?.click()
      else choose?.(key)
    },
  }
}

function menuItem(button: HTMLElement, index: number): DropMenuItem {
  return {
    key: SPARE + index,
    label: button.textContent!.trim() || button.title,
    title: button.title || undefined,
    disabled: (button as HTMLButtonElement).disabled,
    danger: button.matches('.text-button-danger, .ant-btn-dangerous'),
  }
}
