/*
 * Checks the small components that display a value: the dictionary tag, the marked search hit, the
 * avatar and the watermark. The dictionary request is mocked, while the watermark is driven
 * through the real stores, which are filled by hand.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getDictData } from '@/api/system/dict'
import UserAvatar from '@/components/people/UserAvatar.vue'
import { useConfigStore } from '@/stores/config'
import { useUserStore } from '@/stores/user'
import DictTag from './DictTag.vue'
import HighlightText from './HighlightText.vue'
import Watermark from './Watermark.vue'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn() }))

test('a code shows as its label once the dictionary is there, asked for once', async () => {
  vi.mocked(getDictData).mockResolvedValue([
    { value: '2', label: '已审核', tagColor: 'success' },
    { value: '0', label: '草稿', tagColor: 'default' },
  ])
  // All five are mounted before the dictionary arrives, so they have to share one request. The
  // number 2 must still match the entry '2'; an unknown code stays as it is, and null and '' show
  // nothing.
  const tags = [2, 0, 'X9', null, ''].map((value) =>
    mount(DictTag, { props: { type: 'order_status', value } }),
  )
  expect(tags.map((tag) => tag.text())).toEqual(['2', '0', 'X9', '', ''])
  await flushPromises()
  expect(getDictData).toHaveBeenCalledOnce()
  expect(tags.map((tag) => tag.text())).toEqual(['已审核', '草稿', 'X9', '', ''])
  expect(tags.map((tag) => tag.find('.ant-tag').exists())).toEqual([true, true, false, false, false])
  expect(tags[0]!.find('.ant-tag-success').exists()).toBe(true)
  // The colour `default` still gives a tag, but no colour class of that name.
  expect(tags[1]!.find('[class*=ant-tag-default]').exists()).toBe(false)
})

// The keyword is trimmed and its case ignored, while the marked text keeps its own. Hits do not
// overlap, so 'aa' is found twice in 'aaaa', not three times; a bracket is taken literally, and a
// blank keyword marks nothing.
test.each([
  ['Sales Order', ' order ', ['Order']],
  ['aaaa', 'aa', ['aa', 'aa']],
  ['价格 (含税)', '(含', ['(含']],
  ['价格', ' ', []],
])('in %j the keyword %j is marked', (text, keyword, marked) => {
  const shown = mount(HighlightText, { props: { text, keyword } })
  expect(shown.findAll('mark').map((mark) => mark.text())).toEqual(marked)
  expect(shown.element.textContent).toBe(text)
})

test.each([
  ['a', 'A', '#c98500'],
  ['', '?', '#2a78d6'],
])('the avatar of %j is %s on %s', (name, letter, color) => {
  const avatar = mount(UserAvatar, { props: { name } })
  expect(avatar.text()).toBe(letter)
  expect((avatar.element as HTMLElement).style.backgroundColor).toBe(color)
})

test('the watermark names the user and shows only where the server wants it', async () => {
  const config = useConfigStore()
  // The nickname holds markup so that the tile can be seen to carry it escaped, as text.
  useUserStore().user = { id: 1, username: 'zhang', nickname: '<b>张伟</b>' } as never
  const watermark = mount(Watermark)
  expect(watermark.find('div').exists()).toBe(false)
  config.watermark = true
  await flushPromises()
  // The test's document drops data addresses from styles.
  const { backgroundImage } = watermark.vm.$.subTree.props!.style as { backgroundImage: string }
  const tile = decodeURIComponent(backgroundImage)
  expect(tile).toContain('&lt;b&gt;张伟&lt;/b&gt; zhang')
})
