import { DownOutlined, EllipsisOutlined } from '@antdv-next/icons'
import {
  defineComponent,
  h,
  inject,
  onBeforeUnmount,
  onMounted,
  provide,
  shallowRef,
  type InjectionKey,
  type PropType,
  type Ref,
  type ShallowRef,
  type VNodeChild,
} from 'vue'
import DropMenu, { type DropMenuEntry, type DropMenuItem } from '@/components/common/DropMenu.vue'
import TextButton from '@/components/common/TextButton'
import { translate } from '@/utils/i18n'

/** Each row's element with those of its buttons that the table has no room for. */
export type RowButtons = Map<HTMLElement, ShallowRef<readonly HTMLElement[]>>

export const ROW_BUTTONS: InjectionKey<RowButtons> = Symbol('row buttons')

interface Row {
  hidden: Readonly<Ref<readonly HTMLElement[]>>
  /** Whether the page gives it a menu. */
  hasMenu: boolean
}
const ROW: InjectionKey<Row> = Symbol('row')

/** A row's buttons. Those that the table has hidden are pressed through a menu, so that they work as they would in sight. */
export const RowActions = defineComponent({
  name: 'RowActions',
  props: { buttons: { type: null as unknown as PropType<VNodeChild>, required: true } },
  setup(props) {
    const rows = inject(ROW_BUTTONS)!
    const element = shallowRef<HTMLElement>()
    const hidden = shallowRef<readonly HTMLElement[]>([])
    const row: Row = { hidden, hasMenu: false }
    provide(ROW, row)
    onMounted(() => rows.set(element.value!, hidden))
    onBeforeUnmount(() => rows.delete(element.value!))

    const more = () => {
      const name = translate('common.action.more')
      const button = () =>
        h('button', { type: 'button', class: 'text-button more-actions', title: name, 'aria-label': name }, [
          h(EllipsisOutlined, { 'aria-hidden': true }),
        ])
      return h(DropMenu, { menu: menuOf(hidden), trigger: ['click'], placement: 'bottomRight' }, button)
    }
    return () =>
      h('div', { ref: element, class: 'row-actions' }, [
        props.buttons,
        hidden.value.length && !row.hasMenu ? more() : undefined,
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
      row.hasMenu = true
      onBeforeUnmount(() => (row.hasMenu = false))
    }
    return () => {
      const menu = menuOf(
        row?.hidden,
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

const HIDDEN = 'hidden '

/** Its items are made when it opens. */
function menuOf(
  hidden?: Row['hidden'],
  own: () => readonly DropMenuEntry[] = () => [],
  choose?: (key: string) => void,
) {
  const buttons = hidden?.value ?? []
  return {
    get items() {
      return [...buttons.map(menuItem), ...own()]
    },
    onClick({ key }: { key: string }) {
      if (key.startsWith(HIDDEN)) buttons[Number(key.slice(HIDDEN.length))]?.click()
      else choose?.(key)
    },
  }
}

function menuItem(button: HTMLElement, index: number): DropMenuItem {
  return {
    key: HIDDEN + index,
    label: button.textContent!.trim() || button.title,
    title: button.title || undefined,
    disabled: (button as HTMLButtonElement).disabled,
    danger: button.matches('.text-button-danger, .ant-btn-dangerous'),
  }
}
