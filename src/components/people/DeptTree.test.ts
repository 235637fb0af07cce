/*
 * Checks choosing and searching in the department tree. The tests play the parent: the tree only
 * emits its choice, and a test passes it back as modelValue when the next step depends on it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import DeptTree from './DeptTree.vue'

const tree = [
  { id: 1, name: '总经办', status: 1, children: [{ id: 2, name: '采购部', status: 0 }] },
  { id: 3, name: '财务部', status: 1 },
]

function mountTree(props: { modelValue?: number; showAll?: boolean } = {}) {
  // The slot puts an action beside each name, to show that it doesn't interfere with choosing.
  const wrapper = mount(DeptTree, {
    props: { tree, ...props },
    slots: { actions: ({ node }: { node: { name: string } }) => `+${node.name}` },
  })
  const node = (name: string) => wrapper.get(`[title="${name}"]`)
  return { wrapper, node, chosen: () => wrapper.emitted('change') }
}

test('chooses departments, disabled ones too, and all of them again', async () => {
  const { wrapper, node, chosen } = mountTree()
  expect(wrapper.get('.all').attributes('aria-pressed')).toBe('true')
  await node('采购部').trigger('click')
  expect(chosen()).toEqual([[2]])
  await wrapper.setProps({ modelValue: 2 })
  // A click on the actions chooses nothing, so only two events are expected below.
  await wrapper.get('.actions').trigger('click')
  // Clicking the chosen department again clears the choice, which is emitted as undefined.
  await node('采购部').trigger('click')
  expect(chosen()).toEqual([[2], [undefined]])
})

test('without the entry for all, one department stays chosen', async () => {
  const { wrapper, node, chosen } = mountTree({ modelValue: 3, showAll: false })
  expect(wrapper.find('.all').exists()).toBe(false)
  await node('财务部').trigger('click')
  expect(chosen()).toBeUndefined()
})

test('a search shows its matches below their parents', async () => {
  const { wrapper } = mountTree()
  const names = () => wrapper.findAll('.name').map((name) => name.text())
  await wrapper.get('input').setValue('采购')
  // Polled, since the filter needn't have run when setValue returns.
  await expect.poll(names).toEqual(['总经办', '采购部'])
  await wrapper.get('input').setValue('销售')
  await expect.poll(() => wrapper.text()).toContain('没有匹配的部门')
})
