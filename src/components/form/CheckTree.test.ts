/*
 * Checks which ids the tree reports as checked, and in which order, when nodes are ticked singly,
 * together or under a search. mountTree feeds the reported ids back in as a prop, as a parent with
 * v-model would, so that several clicks in one case build on each other. The native checkboxes are
 * found by position: the first acts on what is in sight, the third unlinks nodes from their
 * relatives.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import CheckTree from './CheckTree.vue'

const tree = [
  {
    id: 1,
    name: '系统',
    children: [
      { id: 2, name: 'User', children: [{ id: 3, name: '新增' }] },
      { id: 4, name: '角色' },
    ],
  },
  { id: 5, name: '财务' },
]

function mountTree(props: { modelValue?: number[]; checkAncestors?: boolean; tree?: typeof tree } = {}) {
  const wrapper = mount(CheckTree, {
    props: { tree, ...props, 'onUpdate:modelValue': (modelValue) => void wrapper.setProps({ modelValue }) },
  })
  const node = (name: string) => wrapper.findAll('[role=treeitem]').find((item) => item.text() === name)!
  return {
    wrapper,
    names: () => wrapper.findAll('[role=treeitem]').map((item) => item.text()),
    check: (name: string) => node(name).get('[role=checkbox]').trigger('click'),
    checked: () => wrapper.props('modelValue'),
  }
}

// The expected order counts: ids checked before stay in front and new ones follow, a branch from
// the top down, ancestors after the node itself, as in [4, 1].
test.each([
  ['a parent with all below it', {}, '系统', [1, 2, 3, 4]],
  ['a leaf with all above it', { checkAncestors: true }, '角色', [4, 1]],
  ['after what was checked before', { modelValue: [5] }, '角色', [5, 4]],
  [
    'nothing but what is below when unchecking',
    { modelValue: [1, 2, 3, 4], checkAncestors: true },
    '角色',
    [1, 2, 3],
  ],
])('checks %s', async (_, props, name, expected) => {
  const { check, checked } = mountTree(props)
  await check(name)
  expect(checked()).toEqual(expected)
})

test('unlinked, a node stands for itself', async () => {
  const { wrapper, check, checked } = mountTree({ checkAncestors: true })
  await wrapper.findAll('input[type=checkbox]')[2]!.setValue(false)
  await check('系统')
  expect(checked()).toEqual([1])
})

test('a search opens the way to its matches; these take their branch, the way there nothing out of sight', async () => {
  const { wrapper, names, check, checked } = mountTree({ modelValue: [5] })
  expect(names()).toEqual(['系统', 'User', '角色', '财务'])
  await wrapper.get('input').setValue(' uSER ')
  expect(names()).toEqual(['系统', 'User'])
  await check('User')
  expect(checked()).toEqual([5, 2, 3])
  const all = wrapper.findAll('input[type=checkbox]')[0]!
  await all.setValue(true)
  // Of the nodes in sight 系统 was still unchecked, so id 1 joins at the end; clearing then takes 1,
  // 2 and 3 but leaves 5, which the search hides.
  expect(checked()).toEqual([5, 2, 3, 1])
  await all.setValue(false)
  expect(checked()).toEqual([5])
  // 系统 is here just the way to a match, so ticking it takes User with its child 3 but not 角色, id
  // 4, which is out of sight.
  await check('系统')
  expect(checked()).toEqual([5, 1, 2, 3])
  await wrapper.get('input').setValue('没有')
  expect(wrapper.text()).toContain('没有匹配的项')
  await wrapper.get('input').setValue('')
  expect(names()).toEqual(['系统', 'User', '角色', '财务'])
})

test('everything can be checked and cleared at once', async () => {
  const { wrapper, checked } = mountTree({ modelValue: [4] })
  expect(wrapper.text()).toContain('已选择 1 / 5 项')
  const all = wrapper.findAll('input[type=checkbox]')[0]!
  await all.setValue(true)
  expect(checked()).toEqual([4, 1, 2, 3, 5])
  await all.setValue(false)
  expect(checked()).toEqual([])
})

test('a searched right is withdrawn without its neighbours, and a page with all that hangs on it', async () => {
  const everything = { modelValue: [1, 2, 3, 4, 5], checkAncestors: true }
  const { wrapper, check, checked } = mountTree(everything)
  await wrapper.get('input').setValue('角色')
  await wrapper.findAll('input[type=checkbox]')[0]!.setValue(false)
  // Id 4 goes, while 系统, the way to it, stays checked along with 2 and 3, which the search hides.
  expect(checked()).toEqual([1, 2, 3, 5])
  await wrapper.get('input').setValue('User')
  await check('User')
  expect(checked()).toEqual([1, 5])
})
