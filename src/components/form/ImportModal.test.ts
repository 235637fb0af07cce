/*
 * Drives the import dialog through the page as a user would: it picks a workbook, waits for the
 * table that the dialog makes of it, and presses the buttons. The sheets are real ones built in
 * memory, while the importer, the dictionary and the AI calls are mocks. A test opens the dialog
 * first, then chooses a file, and waits for the row count before it imports, because reading goes
 * on after the file name shows. The importer mock is shared and reset before each test.
 */
import { flushPromises, mount } from '@vue/test-utils'
import type { AxiosProgressEvent } from 'axios'
import { beforeEach, expect, test, vi } from 'vitest'
import writeExcelFile from 'write-excel-file/universal'
import * as cleanse from '@/api/ai/cleanse'
import * as aiConfig from '@/api/ai/config'
import * as dict from '@/api/system/dict'
import { deferred } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import type { Importer, ImportResult } from '@/utils/importRows'
import ImportModal from './ImportModal.vue'

/**
 * Three kinds of cells: code is taken as text, status goes through the dictionary and dept through
 * a lookup. So 停用 becomes 0 and 采购部 becomes 5. Only code is required.
 */
const columns = [
  { key: 'code', title: '编码', required: true },
  { key: 'status', title: '状态', dict: 'sys_common_status' },
  { key: 'dept', title: '部门', lookup: async () => new Map([['采购部', 5]]) },
]

const importer = vi.fn<Importer>()

/**
 * The permissions must be in the store before the dialog mounts. The update handler feeds the open
 * flag back as v-model would, so that a close really closes the dialog.
 */
async function openDialog(perms: string[] = []) {
  useUserStore().perms = perms
  const wrapper = mount(ImportModal, {
    props: {
      open: true,
      title: '物料',
      columns,
      importer,
      'onUpdate:open': (open) => wrapper.setProps({ open }),
    },
    attachTo: document.body,
  })
  await flushPromises()
  return wrapper
}

const text = () => document.querySelector('.ant-modal')!.textContent!.replaceAll(/\s+/g, ' ')
/**
 * The kit may put a space between the two characters of a short Chinese label, so spaces are
 * dropped before comparing.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent!.replaceAll(' ', '') === name)!

function choose(...rows: (string | null)[][]) {
  return chooseFile(writeExcelFile(rows).toBlob())
}

async function chooseFile(content: Promise<Blob>) {
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  const file = new File([await content], '物料.xlsx')
  // A script can't fill the files of an input with a plain array, so the property is replaced on
  // the element. It stays configurable because a test may choose a second file.
  Object.defineProperty(input, 'files', { value: [file], configurable: true })
  input.dispatchEvent(new Event('change', { bubbles: true }))
  await vi.waitFor(() => expect(text()).toContain('物料.xlsx'))
}

beforeEach(() => {
  importer.mockReset()
  // Dialogs are attached to the body and not unmounted here; one left over would be the first that
  // the selectors find.
  document.body.innerHTML = ''
  vi.spyOn(dict, 'getDictData').mockResolvedValue([
    { value: 1, label: '启用' },
    { value: 0, label: '停用' },
  ])
})

test('rows with errors are named and nothing can be imported', async () => {
  await openDialog()
  await choose(['*编码', '状态', '部门'], ['M1', '1', '采购部'], [null, '坏', '<b>无</b>'])
  await vi.waitFor(() => expect(text()).toContain('共 2 行，1 行有错误'))
  // The leading 3 is the row number in the sheet, where the header is row 1. One row collects all
  // three of its errors, and markup from a cell shows up as plain text.
  expect(text()).toContain('3编码不能为空；状态「坏」不存在；部门「<b>无</b>」不存在')
  expect(button('导入')).toHaveProperty('disabled', true)
})

test('all rows go out at once, and the server has the last word', async () => {
  const wrapper = await openDialog()
  await choose(['编码', '状态', '部门'], ['M1', '停用', '采购部'], ['M2', '1', null])
  await vi.waitFor(() => expect(text()).toContain('共 2 行'))

  importer.mockResolvedValue({ imported: 0, errors: [{ rowNum: 2, message: '编码已存在' }] })
  button('导入').click()
  await vi.waitFor(() => expect(text()).toContain('2编码已存在'))
  // Row numbers start at 2, below the header. A status may be given as label or as value: 停用
  // becomes 0 and the text 1 becomes the number 1. The empty department brings no value along.
  const rows = [
    { rowNum: 2, data: { code: 'M1', status: 0, dept: 5 } },
    { rowNum: 3, data: { code: 'M2', status: 1 } },
  ]
  expect(importer).toHaveBeenCalledWith({ rows }, expect.anything())
  expect(button('导入')).toHaveProperty('disabled', true)
  expect(wrapper.emitted('success')).toBeUndefined()

  // The answer is held back so that the dialog can be watched while the import runs. A progress of
  // 0.4 shows as 40%, and the close button does nothing until the answer is there.
  const { promise, resolve } = deferred<ImportResult>()
  importer.mockReturnValue(promise)
  await choose(['编码', '状态', '部门'], ['M3', null, null])
  await vi.waitFor(() => expect(text()).toContain('共 1 行'))
  button('导入').click()
  await flushPromises()
  importer.mock.lastCall![1]!.onUploadProgress!({ progress: 0.4 } as AxiosProgressEvent)
  await flushPromises()
  expect(text()).toContain('正在导入 1 行…40%')
  document.querySelector<HTMLElement>('.ant-modal-close')!.click()
  expect(wrapper.emitted('update:open')).toBeUndefined()
  resolve({ imported: 1, errors: [] })
  await vi.waitFor(() => expect(text()).toContain('成功导入 1 行'))
  expect(wrapper.emitted('success')).toEqual([[{ imported: 1, errors: [] }]])
})

test('columns that are left out are named before anything is imported', async () => {
  await openDialog()
  // The header 状 态 still counts as 状态 despite its space, so only the two unknown columns are
  // named. The absent 部门 is no error, as it isn't required.
  await choose(['编码', '状 态', '单位', '零售价'], ['M1', '1', '个', '5'])
  await vi.waitFor(() => expect(text()).toContain('共 1 行不会导入的列：单位、零售价'))
})

test('an import that only fills the page ends when the dialog is closed', async () => {
  const wrapper = await openDialog()
  await wrapper.setProps({ fills: true })
  await choose(['编码', '状态', '部门'], ['M1', null, null])
  await vi.waitFor(() => expect(text()).toContain('共 1 行'))
  // This importer never answers by itself; it only fails once its signal is aborted. Closing must
  // therefore abort the call, and the failure that follows must not count as a success.
  importer.mockImplementation((_, settings) => {
    const { promise, reject } = deferred<ImportResult>()
    settings!.signal!.addEventListener('abort', () => reject(new Error('aborted')))
    return promise
  })
  button('导入').click()
  await vi.waitFor(() => expect(text()).toContain('正在导入 1 行…'))
  document.querySelector<HTMLElement>('.ant-modal-close')!.click()
  await vi.waitFor(() => expect(wrapper.emitted('update:open')).toEqual([[false]]))
  await flushPromises()
  expect(wrapper.emitted('success')).toBeUndefined()
})

// The contents are functions, so that a workbook is only built when its case runs. The first is
// plain text under an .xlsx name.
test.each([
  [
    'a file of another kind',
    () => Promise.resolve(new Blob(['编码\nM1'])),
    'error',
    '文件解析失败，请使用导入模板',
  ],
  [
    'a sheet without its columns',
    () => writeExcelFile([['名称'], ['x']]).toBlob(),
    'error',
    '缺少列：编码，请使用导入模板',
  ],
  [
    'a sheet without rows',
    () => writeExcelFile([['编码', '状态', '部门']]).toBlob(),
    'warning',
    '文件中没有数据',
  ],
] as const)('says what is wrong with %s', async (_, content, kind, reason) => {
  const shown = vi.spyOn(message, kind)
  await openDialog()
  await chooseFile(content())
  await vi.waitFor(() => expect(shown).toHaveBeenCalledWith(reason))
  expect(button('导入')).toHaveProperty('disabled', true)
})

test('what a closed dialog was still reading is dropped', async () => {
  const items = deferred<dict.DictItem[]>()
  const loadItems = vi.spyOn(dict, 'getDictData').mockReturnValue(items.promise)
  const wrapper = await openDialog()
  await choose(['编码', '状态', '部门'], ['M1', '1', null])
  // Closing has to wait until the dialog has asked for the dictionary; otherwise there would be no
  // reading under way to drop.
  await vi.waitFor(() => expect(loadItems).toHaveBeenCalled())
  document.querySelector<HTMLElement>('.ant-modal-close')!.click()
  await flushPromises()
  items.resolve([])
  await flushPromises()
  await wrapper.setProps({ open: true })
  expect(text()).toContain('点击或拖拽 .xlsx 文件到这里')
  expect(document.querySelector('.ant-modal table')).toBeNull()
})

test('foreign headers can be mapped, each column once and no required one forgotten', async () => {
  const shown = vi.spyOn(message, 'error')
  vi.spyOn(aiConfig, 'getAiConfigStatus').mockResolvedValue({ configured: true, features: { CLEANSE: true } })
  const suggest = vi.spyOn(cleanse, 'mapImportColumns')
  await openDialog(['ai:cleanse:list'])
  await choose(['料号', '科室'], ['M1', '采购部'])
  await vi.waitFor(() => expect(text()).toContain('文件的列名与导入模板不一致'))
  // Without the AI feature, a missing 编码 column ends in an error message; here the mapping is
  // offered instead.
  expect(shown).not.toHaveBeenCalled()

  // Pairs the keys with the two headers by position and answers one press of the button with them.
  const mapTo = async (...keys: string[]) => {
    const headers = ['料号', '科室']
    const mappings = keys.map((key, index) => ({ header: headers[index]!, key }))
    suggest.mockResolvedValueOnce({ mappings })
    button('AI匹配列').click()
    await flushPromises()
  }
  await mapTo('dept', 'dept')
  expect(text()).toContain('「部门」只能对应一列')
  button('取消').click()
  await flushPromises()
  // A key that isn't among the columns doesn't count, so 料号 is left without a column and the
  // required 编码 is still missing.
  await mapTo('invented', 'dept')
  expect(text()).toContain('还有必填字段没有对应的列：编码')
  expect(button('应用')).toHaveProperty('disabled', true)
  button('取消').click()
  await flushPromises()
  await mapTo('code', 'dept')
  button('应用').click()
  await vi.waitFor(() => expect(text()).toContain('共 1 行'))
  importer.mockResolvedValue({ imported: 1, errors: [] })
  button('导入').click()
  expect(importer.mock.calls[0]![0]).toEqual({ rows: [{ rowNum: 2, data: { code: 'M1', dept: 5 } }] })
})
