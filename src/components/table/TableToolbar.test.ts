/*
 * Mounts the toolbar with different props and checks which buttons it offers, how the export
 * button behaves while its promise is pending, and what the column chooser emits. Props stay as
 * mounted, since no test writes an emitted value back.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { deferred } from '@/composables/testing'
import type { TableColumn } from '@/composables/useTable'
import TableToolbar from './TableToolbar.vue'

const columns: TableColumn[] = [
  { key: 'no', title: '编号' },
  { dataIndex: 'name', title: '名称' },
  { key: 'remark', title: '备注' },
]

const mountToolbar = (props: Record<string, unknown>) =>
  mount(TableToolbar, { props, attachTo: document.body })
const titles = (toolbar: ReturnType<typeof mountToolbar>) =>
  toolbar.findAll('button').map((button) => button.attributes('aria-label'))

test('only the tools that the page asks for are there', () => {
  expect(titles(mountToolbar({}))).toEqual(['刷新'])
  // False is not the same as left out: without `showSearch` there is no search button, while false
  // brings one that offers to show the search.
  expect(titles(mountToolbar({ showSearch: false }))).toEqual(['显示搜索', '刷新'])
  expect(
    titles(mountToolbar({ showSearch: true, size: 'middle', columns, checked: [], exporter: vi.fn() })),
  ).toEqual(['导出 Excel（当前查询条件）', '隐藏搜索', '刷新', '密度', '列设置'])
})

test('the export is busy until it ends', async () => {
  const { promise, reject } = deferred<void>()
  const exporter = vi.fn(() => promise)
  const toolbar = mountToolbar({ exporter })
  const button = toolbar.find('button')
  await button.trigger('click')
  expect(button.attributes('aria-busy')).toBe('true')
  await button.trigger('click')
  expect(exporter).toHaveBeenCalledOnce()
  const failed = vi.fn()
  // Set before the rejection, so that the exporter's error lands here and can be counted.
  toolbar.vm.$.appContext.config.errorHandler = failed
  reject(new Error('offline'))
  await flushPromises()
  expect(button.attributes('aria-busy')).toBe('false')
  expect(failed).toHaveBeenCalledOnce()
})

test('the column chooser shows and hides columns', async () => {
  const toolbar = mountToolbar({ columns, checked: ['no', 'remark'] })
  await toolbar.find('[aria-label=列设置]').trigger('click')
  await vi.waitFor(() => expect(document.querySelector('.column-chooser')).toBeTruthy())
  const boxes = [...document.querySelectorAll<HTMLInputElement>('.drop-panel input')]
  // Four boxes for three columns: the first stands for all of them and is unchecked while `name`
  // is missing.
  expect(boxes.map((box) => box.checked)).toEqual([false, true, false, true])
  for (const box of boxes) box.click()
  document.querySelector<HTMLElement>('.drop-panel button')!.click()
  // `checked` stays at no and remark, so each click starts from there: unticking `no` leaves
  // remark, and ticking `name` puts it in column order, not at the end.
  expect(toolbar.emitted('update:checked')).toEqual([
    [['no', 'name', 'remark']],
    [['remark']],
    [['no', 'name', 'remark']],
    [['no']],
    [['no', 'name', 'remark']],
  ])
})
