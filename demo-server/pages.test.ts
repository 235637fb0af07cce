import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { babelParse, parse, type SFCTemplateBlock } from 'vue/compiler-sfc'

const SOURCES = join(import.meta.dirname, '../src')
const files = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' }).filter((file) =>
  /^(views|components)\/.*(?<!\.test)\.(ts|vue)$/.test(file),
)
const sources = files.map((file) => ({ file, source: readFileSync(join(SOURCES, file), 'utf8') }))

/** What these checks look at in a piece of code. */
interface Code {
  type: string
  start: number
  end: number
  name?: string
  value?: unknown
  key?: Code
  callee?: Code
  properties?: Code[]
}

function scriptOf(file: string, source: string): string {
  if (!file.endsWith('.vue')) return source
  const { script, scriptSetup } = parse(source).descriptor
  return `${script?.content ?? ''}\n${scriptSetup?.content ?? ''}`
}

/** Shows each piece of the code together with all that it stands in, the nearest last. */
function inspect(code: string, look: (piece: Code, around: Code[]) => void): void {
  const isCode = (value: unknown): value is Code => typeof (value as Code | null)?.type === 'string'
  const around: Code[] = []
  const visit = (piece: Code) => {
    look(piece, around)
    around.push(piece)
    for (const part of Object.values(piece).flat()) if (isCode(part)) visit(part)
    around.pop()
  }
  visit(babelParse(code, { sourceType: 'module', plugins: ['typescript'] }).program as unknown as Code)
}

/** Several places that ask one question, because they do the same thing. */
const SHARED_QUESTIONS = [
  'cloud.revokeConfirm', // a share ends, from the file's side or the chat's
  'hr.payroll.confirmRegenerate', // a month is calculated again
]

it('each action asks a question of its own', () => {
  const askedIn = new Map<string, string[]>()
  for (const { file, source } of sources) {
    if (!/\bconfirm(ed)?\b|useDeletion/.test(source)) continue
    const code = scriptOf(file, source)
    const asks = ({ key, callee }: Code) =>
      key?.name === 'confirm' ||
      (callee && /^(modal\.confirm|confirmed|useDeletion)$/.test(code.slice(callee.start, callee.end)))
    inspect(code, (piece, around) => {
      if (piece.type !== 'StringLiteral' || !around.some(asks)) return
      const isOwnText = around.at(-1)!.callee?.name === 'text'
      const question = isOwnText ? `${dirname(file)} ${piece.value}` : String(piece.value)
      if (isOwnText || /^(?!common\.)\w+(\.\w+)+$/.test(question))
        askedIn.set(question, [...(askedIn.get(question) ?? []), file])
    })
  }
  const repeated = [...askedIn].filter(
    ([question, places]) => places.length > 1 && !SHARED_QUESTIONS.includes(question),
  )
  expect(askedIn.size).toBeGreaterThan(200)
  expect(Object.fromEntries(repeated)).toEqual({})
})

type TemplateNode = NonNullable<SFCTemplateBlock['ast']>['children'][number]

/** What the page draws in place of a column's value, by the column. */
function cellsIn(node: TemplateNode): [column: string, drawn: string][] {
  if (!('props' in node)) return []
  const own = node.props.flatMap(
    (prop) => /^#cell\.(.+)/.exec('rawName' in prop ? prop.rawName! : '')?.[1] ?? [],
  )
  const drawn = node.children.map(({ loc }) => loc.source).join('')
  return [...own.map((column): [string, string] => [column, drawn]), ...node.children.flatMap(cellsIn)]
}

it('an export says what the list shows, also where the page draws a column itself', () => {
  const faults: string[] = []
  let checked = 0
  for (const { file, source } of sources) {
    if (!/<list-page[^>]*\sexportable/.test(source)) continue
    const cells = new Map(parse(source).descriptor.template!.ast!.children.flatMap(cellsIn))
    const beside = [...source.matchAll(/from '(\.\/\w+)'/g)]
      .map(([, name]) => join(dirname(file), `${name}.ts`))
      .filter((path) => existsSync(join(SOURCES, path)) && !path.includes('import'))
    for (const path of [file, ...beside]) {
      const code = scriptOf(path, readFileSync(join(SOURCES, path), 'utf8'))
      inspect(code, ({ properties }, around) => {
        const column = Object.fromEntries(
          (properties ?? []).map(({ key, value }) => [key?.name, value as Code]),
        )
        const field = column.dataIndex?.value
        const drawn = cells.get(String((column.key ?? column.dataIndex)?.value))
        if (!column.title || !drawn || around.some(({ key }) => key?.name === 'exportAs')) return
        checked += 1
        // A condition on the value doesn't show it.
        const shows = new RegExp(`\\.${field}\\b(?! *([=!]==|&&|[<>]|\\?[^?]))`)
        const says = ['exportValue', 'exportAs', 'render', 'dict'].some((name) => name in column)
        if (!says && column.key?.value !== 'action' && !(field && shows.test(drawn)))
          faults.push(`${file}: ${String((column.key ?? column.dataIndex)?.value)} needs an exportValue`)
      })
    }
  }
  expect(checked).toBeGreaterThan(20)
  expect(faults).toEqual([])
})

it('what is added up over one page of a list is called so', () => {
  const sums = sources.filter(
    ({ source }) => /\buseTable\(/.test(source) && /\bsumBy\(|\.reduce\(/.test(source),
  )
  expect(sums.filter(({ source }) => !source.includes('pageTotal')).map(({ file }) => file)).toEqual([])
})

const DECISIONS = /^(accept|approve|award|confirm|pay|release|review)[A-Z]/
const DECIDES_NOTHING_SHOWN = [
  'components/workflow/ApprovalActionDialog.vue', // nobody can change what is in approval
  'views/mobile/putaway/transfer.ts', // books what the same person has just typed
]

it('who approves, pays or accepts something sees first what a colleague has changed about it', () => {
  const unseen: string[] = []
  let checked = 0
  for (const { file, source } of sources) {
    if (DECIDES_NOTHING_SHOWN.includes(file)) continue
    const requests = [...source.matchAll(/import \{([^}]*)\} from '@\/api\//g)]
      .flatMap(([, names]) => names!.split(/[\s,]+/))
      .filter((name) => DECISIONS.test(name))
    if (!requests.length) continue
    const code = scriptOf(file, source)
    inspect(code, ({ type, name }, around) => {
      if (
        type !== 'Identifier' ||
        !requests.includes(name!) ||
        around.some((part) => /^(Import|TSTypeQuery)/.test(part.type))
      )
        return
      checked += 1
      const action = around.findLast(({ callee }) => /^use[A-Z]/.test(callee?.name ?? ''))
      const settings = action ? code.slice(action.start, action.end) : code
      if (!/\b(decides|about)(\(|: (?!null))/.test(settings)) unseen.push(`${file}: ${name}`)
    })
  }
  expect(checked).toBeGreaterThan(20)
  expect(unseen).toEqual([])
})

const KEEPS_TICKS = [
  'components/scm/order/OrderPage.vue', // only deletes them
  'views/crm/customer/index.vue', // only those who have moved on lose theirs
  'views/fin/bank/index.vue', // each side of a match has ticks of its own
  'views/mes/plan/index.vue', // who confirms plans goes on with them
  'views/system/role/RoleUserPanel.vue', // only those who were removed lose theirs
]

it('an action on the ticked rows ends their ticks', () => {
  const forgetful = sources.filter(
    ({ file, source }) =>
      /\bselected(Keys|Rows)\b/.test(source) &&
      /\buseAction\(|@(done|success)="/.test(source) &&
      !source.includes('loadUnticked') &&
      !KEEPS_TICKS.includes(file),
  )
  expect(forgetful.map(({ file }) => file)).toEqual([])
})
