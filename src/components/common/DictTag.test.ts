/*
 * Mounts the tag and the select with a filled dictionary cache and switches only the type. Value 1
 * exists in both dictionaries, so a label kept from the first would show up as 采购.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import DictSelect from '@/components/form/DictSelect.vue'
import { useDictStore } from '@/stores/dict'
import DictTag from './DictTag.vue'

test.each([
  ['tag', DictTag],
  ['select', DictSelect],
])('a %s follows a change of its dictionary', async (_, component) => {
  Object.assign(useDictStore().cache, {
    buy: [{ value: '1', label: '采购' }],
    sell: [{ value: '1', label: '销售' }],
  })
  const shown = mount(component as typeof DictTag, { props: { type: 'buy', value: '1' } })
  expect(shown.text()).toBe('采购')
  await shown.setProps({ type: 'sell' })
  expect(shown.text()).toBe('销售')
})
