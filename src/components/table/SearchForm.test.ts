/*
 * Mounts the form with made-up filters to check how many stay in sight, what the toggle says and
 * which events come out. The last test mounts nothing: it reads the sources of the views as text
 * and compares each bound field with the name on its form item.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { flushPromises, mount } from '@vue/test-utils'
import { Input } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import { Comment, h, nextTick, reactive } from 'vue'
import { isChosenFile } from '../../../scripts/selection.ts'
import SearchForm from './SearchForm.vue'

/**
 * The leading comment node is what a false v-if leaves behind. The expected counts hold only if
 * the form doesn't take it for an item.
 */
function mountForm(count: number, props: object = {}) {
  return mount(SearchForm, {
    props: { model: {}, ...props },
    slots: {
      default: () => [
        h(Comment, 'v-if'),
        ...Array.from({ length: count }, (_, index) => h(Input, { class: 'item', value: String(index) })),
      ],
    },
  })
}

// Three items fit without a toggle, while five show three. With collapsedCount 2, four items show
// two.
test.each([
  [5, {}, 3, '展开', '收起'],
  [3, {}, 3, undefined, undefined],
  [4, { collapsedCount: 2 }, 2, '展开', '收起'],
])('of %i items with %o show %i and the toggle %s', async (count, props, shown, toggle, opened) => {
  const form = mountForm(count, props)
  expect(form.findAll('input')).toHaveLength(shown)
  const link = form.find('.search-form-toggle')
  expect(link.exists() ? link.text() : undefined).toBe(toggle)
  if (!toggle) return
  await link.trigger('click')
  expect(form.findAll('input')).toHaveLength(count)
  expect(link.text()).toBe(opened)
})

test('a phone shows fewer items when the page says so', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }))
  const form = mountForm(2, { mobileCollapsedCount: 1 })
  expect(form.findAll('input')).toHaveLength(1)
  expect(form.find('.search-form-toggle').text()).toBe('筛选')
})

test('a filter in use stays in sight until the others are put away', async () => {
  const model = reactive({
    keyword: 'x',
    type: null,
    result: '',
    range: [null, null],
    status: 'DRAFT' as string | null,
  })
  const items = Object.keys(model).map((name) => `<i name="${name}" />`)
  const form = mount(SearchForm, { props: { model }, slots: { default: items.join('') } })
  const shown = () => form.findAll('i').map((item) => item.attributes('name')!)
  const toggle = () => form.get('.search-form-toggle').trigger('click')
  // The first three are in sight by their place, and status, the fifth, because it has a value. A
  // range of two nulls counts as empty, so it stays folded.
  expect(shown()).toEqual(['keyword', 'type', 'result', 'status'])
  model.status = null
  await nextTick()
  // Clearing the filter must not pull it away from under the user; only folding the form does.
  expect(shown()).toContain('status')
  await toggle()
  expect(shown()).toHaveLength(5)
  await toggle()
  expect(shown()).toEqual(['keyword', 'type', 'result'])
})

test('submitting searches and the reset button resets', async () => {
  const form = mountForm(1)
  await form.find('form').trigger('submit')
  await flushPromises()
  expect(form.emitted('search')).toHaveLength(1)
  await form.findAll('button')[1]!.trigger('click')
  expect(form.emitted('reset')).toHaveLength(1)
  // Still the one search from the submit: a reset doesn't emit a second.
  expect(form.emitted('search')).toHaveLength(1)
})

test('every filter bears the name of its field, by which it stays in sight', () => {
  const views = join(import.meta.dirname, '../../views')
  const files = readdirSync(views, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.vue'),
  )
  // The closing tag must have the indentation of the opening one, so a template nested deeper
  // doesn't end the match early.
  const SEARCH = /\n( *)<template #search>([^]*?)\n\1<\/template>/g
  const filtersOf = (file: string) =>
    [...readFileSync(join(views, file), 'utf8').matchAll(SEARCH)].flatMap(([, , filters]) =>
      filters!.split('<a-form-item'),
    )
  const nameless = files.filter(isChosenFile).flatMap((file) =>
    filtersOf(file).flatMap((item) => {
      // Takes every word of the name, so a path in brackets yields each of its parts.
      const names: string[] = item.match(/[\s:]name="([^"]+)"/)?.[1]!.match(/\w+/g) ?? []
      // For example, v-model:value="query.status" gives status.
      const fields = [...item.matchAll(/v-model:\w+="\w+\.(\w+)"/g)].map(([, field]) => field!)
      return fields.filter((field) => !names.includes(field)).map((field) => `${file}: ${field}`)
    }),
  )
  expect(nameless).toEqual([])
})
