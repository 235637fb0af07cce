import { mendKit } from './kitMends.ts'

const file = 'antdv-next/dist/table/hooks/useSelection.js'

const body = '@v-c/table/dist/Body/index.js'

const SELECTABLE_KEYS =
  'flattedData.value.map((record, index) => getRowKey.value(record, index)).filter((key) => !checkboxPropsMap.value.get(key)?.disabled)'

/** With every tick the kit would list a table's rows anew and ask each three times whether it can be selected. */
export const kitSelection = () =>
  mendKit('kit-selection', [
    { file, from: 'selectionConfig.value.getCheckboxProps', to: 'getCheckboxProps.value' },
    { file, from: `const recordKeys = ${SELECTABLE_KEYS}`, to: 'const recordKeys = selectableKeys.value' },
    {
      file,
      from: 'const checkboxPropsMap =',
      to: `const getCheckboxProps = computed(() => selectionConfig.value.getCheckboxProps);
        const selectableKeys = computed(() => ${SELECTABLE_KEYS}); $&`,
    },
    // This list only tells whether all rows are disabled.
    {
      file,
      from: 'const allDisabledData = flattedData.value',
      to: 'const allDisabledData = (recordKeys.length ? [] : flattedData.value)',
    },
    // Our table's body reads only a row's record and place, so the list lasts as long as these do.
    { file: body, from: 'const rowKeys =', to: 'let listed, listedRows; $&' },
    {
      file: body,
      from: 'rows = flattenData.value.map(',
      to: 'rows = listed === flattenData.value ? listedRows : listedRows = (listed = flattenData.value).map(',
    },
  ])
