import { mendKit, type Mend } from './kitMends.ts'

const TAB_BAR = '@v-c/tabs/dist/TabNavList/index.vue_vue_type_script_setup_true_lang.js'

const MENDS: Mend[] = [
  // A select's name stays on its frame, which has no role, while the input that has one goes without.
  {
    file: '@v-c/select/dist/SelectInput/index.js',
    from: 'return createVNode("div", mergeProps(domProps, {',
    to: '$& "aria-label": undefined,',
  },
  {
    file: '@v-c/select/dist/SelectInput/index.js',
    from: 'createVNode(SelectContent, {',
    to: '$& "aria-label": attrs["aria-label"],',
  },
  {
    file: '@v-c/select/dist/SelectInput/Content/index.js',
    from: '(_, { expose })',
    to: '(_, { attrs, expose })',
  },
  {
    file: '@v-c/select/dist/SelectInput/Content/index.js',
    from: '"inputProps": sharedInputProps.value',
    to: '"inputProps": { ...sharedInputProps.value, ...attrs }',
  },
  // A table without links can be scrolled by keyboard only if it takes the focus itself.
  { file: '@v-c/table/dist/Table.js', from: '"onScroll": onBodyScroll,', to: '$& "tabindex": 0,' },
  // The cross that empties a field has no name. It is the mouse's short cut, as in the browser's own search fields.
  {
    file: '@v-c/input/dist/BaseInput.js',
    from: 'clearIcon = createVNode("button", {',
    to: '$& "aria-hidden": true, "tabindex": -1,',
  },
  {
    file: '@v-c/picker/dist/PickerInput/Selector/Icon.js',
    from: '"role": "button"',
    to: '"aria-hidden": true',
  },
  // The arrow between a range's dates has a name but no role.
  {
    file: 'antdv-next/dist/date-picker/generatePicker/generateRangePicker.js',
    from: '"aria-label": "to"',
    to: '"aria-hidden": true',
  },
  // A list of tabs may hold only tabs, but the kit gives that role to the whole bar with its buttons.
  { file: TAB_BAR, from: 'role: "tablist",', to: '' },
  { file: TAB_BAR, from: '"aria-orientation": isHorizontal.value ? "horizontal" : "vertical",', to: '' },
  {
    file: TAB_BAR,
    from: 'ref: tabListRef,',
    to: '$& role: "tablist", "aria-orientation": isHorizontal.value ? "horizontal" : "vertical",',
  },
  // The button for the tabs that don't fit has no name.
  {
    file: 'antdv-next/dist/tabs/index.js',
    from: 'createVNode(EllipsisOutlined,',
    to: 'createVNode(MoreTabsIcon,',
  },
  {
    file: 'antdv-next/dist/tabs/index.js',
    from: 'import { clsx }',
    to: 'import MoreTabsIcon from "@/components/common/MoreTabsIcon.vue"; $&',
  },
  // Nor has the button of a search field, when it shows only its icon.
  {
    file: 'antdv-next/dist/input/Search.js',
    from: '"icon": searchIcon,',
    to: '$& "aria-label": buttonChildren ? undefined : translate("common.action.search"),',
  },
  {
    file: 'antdv-next/dist/input/Search.js',
    from: 'import { clsx }',
    to: 'import { translate } from "@/utils/i18n"; $&',
  },
  // A picker's name is a prop, and so is not among the `aria-…` keys that it hands to its input.
  {
    file: '@v-c/picker/dist/PickerInput/Selector/hooks/useInputHooks.js',
    from: '...pickedAttrs,',
    to: '$& "aria-label": index === undefined ? props.value.ariaLabel : undefined,',
  },
  // A progress bar looks for its name under a key that props never have.
  { file: 'antdv-next/dist/progress/progress.js', from: 'props["aria-label"]', to: 'props.ariaLabel' },
]

/** Mends the kit where a control has no name for a screen reader, or the keyboard can't get to it. */
export const kitAccess = () => mendKit('kit-access', MENDS)
