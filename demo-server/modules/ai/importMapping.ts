/*
 * Proposes a column for each header of an import, in the order of the headers, with an empty key
 * where none fits. Titles that stand among the headers word for word are set aside first, so a
 * header that is merely similar can't take their column. The other headers then choose in turn
 * from what is left.
 */
import type { ImportMapping, ImportMappingRequest } from '../../../src/api/ai/cleanse.ts'
import { defineModule } from '../../module.ts'
import { expectFeature, spend } from './config.ts'

/** Other names that people give to the columns of the import templates. */
const SYNONYMS = [
  ['名称', '品名', '名字', '姓名', 'name'],
  ['编码', '编号', '代码', '料号', '工号', 'code', 'no'],
  ['数量', '件数', 'qty', 'quantity'],
  ['单价', '价格', 'price'],
  ['规格', '型号', 'spec', 'model'],
  ['部门', '科室', 'department', 'dept'],
  ['电话', '手机', '联系方式', 'phone', 'mobile'],
  ['日期', '时间', 'date'],
  ['备注', '说明', 'remark', 'note'],
]

export default defineModule({
  name: 'ai',
  routes({ db, post }) {
    post<{ mappings: ImportMapping[] }, ImportMappingRequest>(
      '/ai/import/mapping',
      (call) => {
        const { body, say } = call
        expectFeature(db, 'CLEANSE')
        const equal = body.columns.filter(({ title }) => body.headers.includes(title))
        const free = new Set(body.columns.filter((column) => !equal.includes(column)))
        const mappings = body.headers.map((header) => {
          const column = equal.find(({ title }) => title === header) ?? mostSimilar(header, [...free])
          if (!column) return { header, key: '' }
          // A column that was chosen for its similarity is gone for later headers. For an equal
          // one this does nothing, as it was never in the set.
          free.delete(column)
          const reason = say(
            `「${header}」与「${column.title}」含义相同`,
            `Means the same as "${column.title}"`,
          )
          return { header, key: column.key, reason }
        })
        spend(call, 'CLEANSE', body, mappings)
        return { mappings }
      },
      { perm: 'ai:cleanse:list' },
    )
  },
})

function mostSimilar<Column extends { title: string }>(
  header: string,
  columns: Column[],
): Column | undefined {
  // 转正时间 holds two characters of 转正日期 and none of 出生日期. On a tie the earlier column stays in
  // front.
  const shared = ({ title }: Column) => [...title].filter((character) => header.includes(character)).length
  return columns
    .filter(({ title }) => meansTheSame(header, title))
    .toSorted((a, b) => shared(b) - shared(a))[0]
}

function meansTheSame(header: string, title: string): boolean {
  const [a, b] = [header.toLowerCase(), title.toLowerCase()]
  if (a.includes(b) || b.includes(a)) return true
  // Both must contain a word of the same group, as 名字 and 姓名 do.
  return SYNONYMS.some(
    (words) => words.some((word) => a.includes(word)) && words.some((word) => b.includes(word)),
  )
}
