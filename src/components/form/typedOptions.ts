/*
 * Wraps a select or tree select of the kit, so that typed text is matched against the options it
 * was given. The options go through useOffer first; the result is what the list shows, while a
 * second, flattened list is what typing can reach. useTypedChoice holds the text and asks back for
 * matches, and a match ends in choose, which tells the parent's listeners. The wrapper keeps no
 * value of its own: a choice shows once the parent passes the new value down.
 */
import { until } from '@vueuse/core'
import {
  computed,
  defineComponent,
  h,
  mergeProps,
  shallowRef,
  watch,
  type Component,
  type PropType,
} from 'vue'
import { translate } from '@/utils/i18n'
import { useOffer, type FieldNames } from '@/composables/useOffer'
import { matching, type Choice } from './typedText'
import { useTypedChoice } from './useTypedChoice'

interface Node extends Record<string, unknown> {
  disabled?: boolean
}
type Value = number | string | { value: number | string }

/**
 * Vue turns a Boolean prop that is left out into false. The explicit undefined keeps "not given"
 * apart from false, which both the default for showSearch and the filter in given() rely on.
 */
const GIVEN = {
  value: null as unknown as PropType<Value | Value[] | null>,
  options: Array as PropType<Node[]>,
  treeData: Array as PropType<Node[]>,
  fieldNames: Object as PropType<Partial<FieldNames>>,
  showSearch: { type: [Boolean, Object], default: undefined },
  searchValue: String,
  mode: String,
  multiple: { type: Boolean, default: undefined },
  labelInValue: { type: Boolean, default: undefined },
  loading: { type: Boolean, default: undefined },
}

/**
 * A select of the kit that searches its own options would drop the typed text when it is left. With this it takes typed
 * codes and names as all others do. What isn't searched, and what brings a text of its own, stays the kit's.
 */
export function typedOptions(kit: Component, name: string, isTree = false) {
  return defineComponent({
    name,
    inheritAttrs: false,
    props: GIVEN,
    setup(props, { attrs, slots, expose }) {
      const select = shallowRef<{ focus: () => void; blur: () => void } | null>(null)
      expose({ focus: () => select.value?.focus(), blur: () => select.value?.blur() })

      const names = () => ({ label: 'label', value: 'value', children: 'children', ...props.fieldNames })
      // Brings each shape of value to a list: null gives [], 7 gives [7], and an array stays as it
      // is. Only null and undefined count as empty, so 0 is a choice.
      const chosen = () => [props.value ?? []].flat() as Value[]
      const idOf = (value: Value) => (typeof value === 'object' ? value.value : value)
      const isChosen = (value: Value) => chosen().some((each) => idOf(each) === value)
      const { offer, offeredTree } = useOffer()
      const options = computed(() => props.options && offer(props.options, isChosen, names()).offered)
      const treeData = computed(() => props.treeData && offeredTree(props.treeData, isChosen, names()))

      // Declared props no longer arrive in attrs, so they are put back here. Those that are
      // undefined are left out, which lets the kit apply its own defaults.
      const given = () => ({
        ...attrs,
        // Beside the input, which is disabled, stands the text of the choice.
        'aria-disabled': (attrs.disabled ?? false) !== false || undefined,
        ...Object.fromEntries(
          Object.entries({ ...props, options: options.value, treeData: treeData.value }).filter(
            ([, value]) => value !== undefined,
          ),
        ),
        ref: select,
      })
      // Read once during setup, so a later change of mode, multiple or showSearch doesn't switch
      // between the two ways of rendering. An explicit showSearch of false wins over multiple, as
      // ?? only replaces null and undefined.
      const isMultiple = props.multiple || props.mode === 'multiple'
      const isSearched = props.showSearch ?? isMultiple
      if (!isSearched || props.searchValue !== undefined || props.mode === 'tags')
        return () => h(kit, given(), slots)

      // Keeps the node beside the choice, as the list needs the original nodes back and choose
      // hands the node to the listeners.
      const toChoice = (node: Node): Choice & { node: Node } => ({
        value: node[names().value] as Choice['value'],
        label: String(node[names().label] ?? ''),
        status: node.status,
        node,
      })
      // What the list shows, with a tree laid out flat. The function flat is declared further
      // down; that works because a computed runs its getter only when it is first read.
      const choices = computed(() =>
        (isTree ? flat(treeData.value ?? []) : (options.value ?? [])).map(toChoice),
      )
      const flat = (nodes: Node[]): Node[] =>
        nodes.flatMap((node) => [node, ...flat((node[names().children] as Node[] | undefined) ?? [])])
      // Starts from the options as they were given, not from those offered, so typing and the
      // visible list can differ in what they find.
      const typeable = computed(() => {
        const all = isTree ? flat(props.treeData ?? []) : (props.options ?? [])
        return offer(all, isChosen, names()).named.map(toChoice)
      })
      // A disabled option may show in the list, but typing can't choose it.
      const matches = (text: string) => matching(text, typeable.value).filter(({ node }) => !node.disabled)

      // Calls the parent's listeners for a typed choice. Vue passes a listener as one function or
      // as an array of them, and a missing one is skipped.
      const tell = (event: string, ...args: unknown[]) =>
        [attrs[event]]
          .flat()
          .forEach((listener) => (listener as ((...all: unknown[]) => void) | undefined)?.(...args))

      // With several choices the new one goes to the end and is never doubled: typing the name of
      // 1 while [1, 2] is chosen gives [2, 1]. The update goes out before onChange and onSelect.
      function choose({ value, label, node }: Choice & { node: Node }): void {
        const own = props.labelInValue ? { value, label } : value
        const others = chosen().filter((each) => idOf(each) !== value)
        const next = isMultiple ? [...others, own] : own
        tell('onUpdate:value', next)
        tell('onChange', next, node)
        tell('onSelect', own, node)
      }

      // The ids are joined to one text, so a new array with the same ids compares as equal: [1, 2]
      // is '1,2' each time. While the options load, matches gives undefined, which differs from
      // the empty list for "nothing matches".
      const typed = useTypedChoice({
        value: () => chosen().map(idOf).join(),
        matches: (text) => (props.loading ? undefined : matches(text)),
        async find(text) {
          // Goes on at once when loading is false or was never given, as only true holds it back.
          await until(() => props.loading).not.toBe(true)
          return matches(text)
        },
        choose,
        multiple: () => isMultiple,
        isTree,
      })

      /** Shows what matches, and why there is nothing. */
      function searching(text: string): Record<string, unknown> {
        // Stays empty without a text, and then the options from given() remain in place.
        const found = text && matching(text, choices.value).map(({ node }) => node)
        if (isTree) {
          const values = new Set(found && found.map((node) => node[names().value]))
          return {
            showSearch: {
              treeNodeFilterProp: names().label,
              // The text is ignored, because the matching was done above; a node passes when its
              // value is among those found.
              filterTreeNode: (_: string, node: Node) => values.has(node[names().value]),
            },
          }
        }
        // The kit's own filter is off, since the options are already narrowed to what matched and
        // it could drop some that were found by other means than their label.
        return { showSearch: true, filterOption: false, ...(found && { options: found }) }
      }
      const noMatch = { notFoundContent: () => translate('components.searchSelect.noMatch') }

      // The tree highlights the first match, but doesn't tell.
      if (isTree) watch(typed.text, (text) => typed.attrs.value.onActive(matches(text)[0]?.value))

      return () => {
        const text = typed.text.value.trim()
        // The "no match" text appears only when there was something to search. A list that was
        // empty from the start keeps the caller's own slots, and a text of mere spaces counts as
        // none.
        const isFilled = text && choices.value.length
        return h(
          kit,
          mergeProps(given(), typed.attrs.value, searching(text)),
          isFilled ? { ...slots, ...noMatch } : slots,
        )
      }
    },
  })
}
