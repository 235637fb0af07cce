/*
 * Maps four headers onto four columns: one header equals a title, two only mean the same as one,
 * and 颜色 fits none, which gives an empty key.
 */
import { expect, it } from 'vitest'
import type { ImportMapping } from '../../../src/api/ai/cleanse.ts'
import { startServer } from '../../testing.ts'

it('gives each header the column that is called like it, then the most similar one', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const columns = ['出生日期', '入职日期', '转正日期', '姓名'].map((title) => ({
    key: title,
    title,
    required: false,
  }))
  // 时间 fits both remaining date columns; 转 and 正 decide.
  const headers = ['转正时间', '入职日期', '名字', '颜色']
  const { mappings } = (
    await call<{ mappings: ImportMapping[] }>('POST /ai/import/mapping', { columns, headers, samples: [] })
  ).data
  expect(mappings.map(({ key }) => key)).toEqual(['转正日期', '入职日期', '姓名', ''])
})
