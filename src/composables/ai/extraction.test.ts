/*
 * Follows a document from the chosen file to the filled form: which files are refused, how
 * workbooks and typed text are collected, and how a result is handed to the form that it is meant
 * for. The composables run in a mounted component, with a real workbook and a test router. The
 * handed-over result lives in a store outside the components, so each test stashes what it later
 * takes.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import writeExcelFile from 'write-excel-file/universal'
import type { AiExtraction } from '@/api/ai/extract'
import { mountComposable, testRouter } from '@/composables/testing'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { stashAiPrefill, takeAiPrefill } from '@/stores/aiPrefill'
import { useUserStore } from '@/stores/user'
import { refusalOfFile, type ExtractFileKind } from '@/utils/ai/extractFiles'
import { useAiPrefill } from './useAiPrefill'
import { useExtractInput } from './useExtractInput'

const five = (kind: ExtractFileKind) => Array<ExtractFileKind>(5).fill(kind)

// The limits themselves are still allowed: 5 × 1024 × 1024 = 5,242,880 bytes pass and one more is
// refused. Five listed files leave room for a sixth, unless it would be the sixth image.
test.each<[string, number, ExtractFileKind[], string | undefined]>([
  ['a.PNG', 5_242_880, five('pdf'), undefined],
  ['a.png', 5_242_881, [], '「a.png」超过 5 MB'],
  ['a.tsv', 2_097_153, [], '「a.tsv」超过 2 MB'],
  ['a.xls', 1, [], '不支持「a.xls」的文件类型'],
  ['a.pdf', 1, [...five('pdf'), 'sheet'], '一次最多添加 6 个文件'],
  ['a.jpg', 1, five('image'), '一次最多添加 5 张图片'],
])('%s of %s bytes beside %j: %s', (name, size, listed, refusal) => {
  expect(refusalOfFile({ name, size, type: '' } as File, listed)).toBe(refusal)
})

test('a workbook travels as text, and what lies beyond the limits is named', async () => {
  // 302 rows are two more than the 300 that are kept, which gives the two omitted rows expected
  // below.
  const long = Array.from({ length: 302 }, (_, index) => [`r${index}`])
  const sheets = [[['a\nb', null, 3, null], [null], ['c']], [[null]], long, [['x']], [[null]]]
  const book = await writeExcelFile(sheets.map((data, index) => ({ sheet: `S${index}`, data }))).toBlob()
  const { result: input } = mountComposable(useExtractInput)
  const note = new File(['x'], 'note.txt')
  for (const file of [new File([book], 'order.xlsx'), note, new File(['x'], 'broken.xlsx')]) input.add(file)
  input.typed.value = ' urgent '
  expect(input.parsing.value).toBe(true)
  await vi.waitUntil(() => !input.parsing.value, 10_000)

  // Within a cell the line break becomes a space, and an empty cell between others keeps its tab,
  // while empty cells at the end, empty rows and the empty sheet S1 vanish. The unreadable
  // workbook has been removed and leaves no trace.
  expect(input.collect()).toEqual({
    text: `## order.xlsx\n# S0\na b\t\t3\nc\n\n# S2\n${long.slice(0, 300).join('\n')}\n\nurgent`,
    files: [note],
  })
  // S3 and S4 are both absent from the text, but S4 is empty, so one sheet is reported.
  expect(input.entries.value.map(({ omissions }) => omissions)).toEqual([
    [expect.stringContaining('另有 2 行'), expect.stringContaining('另有 1 个')],
    [],
  ])
})

const result: AiExtraction = {
  form: 'material',
  route: '/wms/material',
  label: '物料',
  source: 'text',
  extracted: {},
  data: { id: 9, name: '螺钉', unit: null },
  warnings: [{ field: 'code', message: '没有编码' }],
}

test('a handed-over result opens a new, unsaved form once, and is forgotten with it', async () => {
  const router = testRouter()
  await router.push('/wms/material?ai=material&page=2')
  // Has to be stashed before mounting, since the form takes it in its mounted hook.
  stashAiPrefill(result)
  const { ai, drawer } = mountComposable(() => {
    const form = useFormDrawer({ about: null, emptyForm: () => ({ name: '', unit: '个' }) })
    return {
      drawer: form,
      ai: useAiPrefill(
        'material',
        (values) => form.openCreate(values),
        () => form.open.value,
      ),
    }
  }, router).result
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/wms/material?page=2')
  // The id is dropped, and the unit, read as null, leaves the form's default.
  expect([drawer.form.value, drawer.dirty.value]).toEqual([{ name: '螺钉', unit: '个' }, true])
  expect([ai.cls('code'), ai.cls('name')]).toEqual(['ai-warn', undefined])
  expect(takeAiPrefill('material')).toBeUndefined()

  // Closing clears the marks, and a result for another form must neither open the drawer nor bring
  // them back.
  drawer.open.value = false
  await ai.apply({ ...result, form: 'customer' })
  await flushPromises()
  expect([drawer.open.value, ai.source, ai.cls('code')]).toEqual([false, null, undefined])
})

test('a result waits for its own form, for ten minutes, and not beyond signing out', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  stashAiPrefill(result)
  // One millisecond short of ten minutes. Asking for another form first must not use the result
  // up.
  vi.advanceTimersByTime(599_999)
  expect([takeAiPrefill('customer'), takeAiPrefill('material')]).toEqual([undefined, result])

  stashAiPrefill(result)
  vi.advanceTimersByTime(600_000)
  expect(takeAiPrefill('material')).toBeUndefined()

  stashAiPrefill(result)
  useUserStore(createPinia()).reset()
  expect(takeAiPrefill('material')).toBeUndefined()
})
