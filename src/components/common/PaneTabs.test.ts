/*
 * Switches between three tabs and records which panes get mounted, to show that a pane waits for
 * its first visit and then survives being hidden. Each pane adds its name to `mounted` once per
 * mount, so a pane that was rebuilt would appear twice.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, onMounted } from 'vue'
import PaneTabs from './PaneTabs'

test('a pane is mounted when it is first shown, and then kept', async () => {
  const mounted: string[] = []
  const Pane = defineComponent({
    props: { name: { type: String, required: true } },
    setup: (props) => {
      onMounted(() => mounted.push(props.name))
      return () => h('p', props.name)
    },
  })
  const items = ['a', 'b', 'c'].map((key) => ({ key, label: key, content: () => h(Pane, { name: key }) }))
  const wrapper = mount(PaneTabs as object, { props: { items }, attachTo: document.body })
  const choose = async (at: number) => {
    await wrapper.findAll('[role=tab]')[at]!.trigger('click')
    await nextTick()
  }
  expect(mounted).toEqual(['a'])
  await choose(2)
  await choose(0)
  await choose(2)
  // The third pane was chosen twice but mounted once, and the second, never chosen, not at all.
  expect(mounted).toEqual(['a', 'c'])
  // A pane fades in.
  await expect
    .poll(() => wrapper.findAll('p').map((pane) => [pane.text(), pane.isVisible()]))
    .toEqual([
      ['a', false],
      ['c', true],
    ])
})
