import { basename, dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { camelize } from 'vue'
import { sources as all, type Code, type Source, type TemplateNode } from './sources.ts'

const sources = all.filter(({ file }) => /^(views|components)\//.test(file))

/** Several places that ask one question, because they do the same thing. */
const SHARED_QUESTIONS = [
  'cloud.revokeConfirm', // a share ends, from the file's side or the chat's
  'hr.payroll.confirmRegenerate', // a month is calculated again
]

it('each action asks a question of its own', () => {
  const askedIn = new Map<string, string[]>()
  for (const source of sources) {
    const { file } = source
    if (!/\bconfirm(ed)?\b|useDeletion/.test(source.text)) continue
    const asks = ({ key, callee }: Code) =>
      key?.name === 'confirm' ||
      (callee && /^(modal\.confirm|confirmed|useDeletion)$/.test(source.textOf(callee)))
    source.inspect((piece, around) => {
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
  for (const page of sources) {
    const { file, text, template } = page
    if (!/<list-page[^>]*\sexportable/.test(text)) continue
    const cells = new Map(template.flatMap(cellsIn))
    const paths = [...text.matchAll(/from '(\.\/\w+)'/g)].map(([, name]) => join(dirname(file), `${name}.ts`))
    const beside = sources.filter((each) => paths.includes(each.file) && !each.file.includes('import'))
    for (const source of [page, ...beside]) {
      source.inspect(({ properties }, around) => {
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
  const sums = sources.filter(({ text }) => /\buseTable\(/.test(text) && /\bsumBy\(|\.reduce\(/.test(text))
  expect(sums.filter(({ text }) => !text.includes('pageTotal')).map(({ file }) => file)).toEqual([])
})

const DECISIONS = /^(accept|approve|award|confirm|pay|release|review)[A-Z]/
const DECIDES_NOTHING_SHOWN = [
  'components/workflow/ApprovalActionDialog.vue', // nobody can change what is in approval
  'views/mobile/putaway/transfer.ts', // books what the same person has just typed
]

it('who approves, pays or accepts something sees first what a colleague has changed about it', () => {
  const unseen: string[] = []
  let checked = 0
  for (const source of sources) {
    const { file } = source
    if (DECIDES_NOTHING_SHOWN.includes(file)) continue
    const requests = [...source.text.matchAll(/import \{([^}]*)\} from '@\/api\//g)]
      .flatMap(([, names]) => names!.split(/[\s,]+/))
      .filter((name) => DECISIONS.test(name))
    if (!requests.length) continue
    source.inspect(({ type, name }, around) => {
      if (
        type !== 'Identifier' ||
        !requests.includes(name!) ||
        around.some((part) => /^(Import|TSTypeQuery)/.test(part.type))
      )
        return
      checked += 1
      const action = around.findLast(({ callee }) => /^use[A-Z]/.test(callee?.name ?? ''))
      const settings = action ? source.textOf(action) : source.code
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
    ({ file, text }) =>
      /\bselected(Keys|Rows)\b/.test(text) &&
      /\buseAction\(|@(done|success)="/.test(text) &&
      !text.includes('loadUnticked') &&
      !KEEPS_TICKS.includes(file),
  )
  expect(forgetful.map(({ file }) => file)).toEqual([])
})

/** What a column, or a cell of an export, shows of its row: the quantity in each of the examples. */
function shownBy(source: Source, entry: Code): string[] {
  const part = (name: string) => entry.properties?.find(({ key }) => key?.name === name)?.value as Code
  // { title: translate('wms.flow.qty'), dataIndex: 'qty' }
  const field = part('dataIndex') ?? part('value') ?? part('key')
  if (field && part('title')) return [source.textOf(field)]
  // { ...numberColumn(translate('wms.flow.qty'), 'qty'), below: unitOf }
  const [made] = entry.properties?.flatMap(({ argument }) => argument ?? []) ?? []
  if (made?.callee) return shownBy(source, made)
  // numberColumn(translate('wms.flow.qty'), 'qty', 100), whatever its title and width
  const [, second] = entry.arguments ?? []
  if (entry.callee?.name?.endsWith('Column') && second) return [source.textOf(second)]
  const text = source.textOf(entry)
  // figure('wms.flow.qty', 'qty', 100) or sumBy(rows, 'qty'); two of the same name differ by more than a title or width
  if (entry.callee && /'[a-z]\w*'|=>/.test(text)) return [text.replaceAll(/'\w+(\.\w+)+'|\b\d+\b/g, '')]
  // row.qty
  return /^\w[\w?.]*\.(?!length)[a-z]\w*$/.test(text) ? [text] : []
}

/** The fields of a form and of a detail, each with the condition that it stands under. */
function fieldsIn(node: TemplateNode, condition = 0): string[] {
  if (!('tag' in node)) return []
  const directives = node.props.filter((prop) => 'exp' in prop)
  const own = directives.find(({ name }) => /^(if|else)/.test(name))?.loc.start.offset ?? condition
  const fields = directives.filter(
    ({ name, rawName }) =>
      (name === 'model' && rawName !== 'v-model') || (rawName === ':value' && node.tag === 'detail-item'),
  )
  return [
    ...fields.map(({ exp, rawName }) => `${rawName}="${exp?.loc.source}" ${own}`),
    ...node.children.flatMap((child) => fieldsIn(child, own)),
  ]
}

const repeatedIn = (texts: string[]) => texts.filter((text, index) => texts.indexOf(text) !== index)

it('nothing stands twice in a list, an export, a printout, a form or a detail', () => {
  const repeated: string[] = []
  let lists = 0
  for (const source of sources) {
    const fields = repeatedIn(source.template.flatMap((node) => fieldsIn(node)))
    source.inspect(({ elements }) => {
      const shown = (elements ?? []).flatMap((entry) => (entry ? shownBy(source, entry) : []))
      if (shown.length > 1) lists += 1
      fields.push(...repeatedIn(shown))
    })
    repeated.push(...fields.map((field) => `${source.file}: ${field}`))
  }
  expect(lists).toBeGreaterThan(300)
  expect(repeated).toEqual([])
})

/** The names in the type that `defineProps` or `defineEmits` is given in place, and the statement's declaration. */
function declaredBy(source: Source, macro: string): { names: string[]; declaration?: Code } {
  const names: string[] = []
  let declaration: Code | undefined
  if (!source.code.includes(macro)) return { names }
  source.inspect((call, around) => {
    if (call.callee?.name !== macro) return
    declaration = around.findLast(({ type }) => type === 'VariableDeclarator')
    source.inspect(({ type, key }, within) => {
      if (type !== 'TSPropertySignature' || within.some((part) => part.type === type)) return
      names.push(key!.name ?? String(key!.value))
    }, call)
  })
  return { names, declaration }
}

/** All code of a template; `:order` alone stands for `:order="order"`. */
function codeIn(node: TemplateNode): string[] {
  if ('content' in node && typeof node.content === 'object') return [node.content.loc.source]
  if (!('tag' in node)) return []
  const own = node.props.flatMap((prop) => {
    if (!('exp' in prop)) return []
    return prop.exp?.loc.source ?? camelize(prop.arg?.loc.source ?? '')
  })
  return [node.tag, ...own, ...node.children.flatMap(codeIn)]
}

/** Whether a piece of code names a variable, and not just a field or a word of a text. */
const names = (code: string, variable: string) =>
  new RegExp(`(?<![\\w'"-]|(?<!\\.\\.)\\.)${variable}\\b(?!['"-]|\\??:)`).test(code)

it('a component uses each property that it takes, and tells each event that it declares', () => {
  const unused: string[] = []
  let checked = 0
  for (const source of sources) {
    const props = declaredBy(source, 'defineProps')
    const events = declaredBy(source, 'defineEmits')
    checked += props.names.length + events.names.length
    const template = source.template.flatMap(codeIn).join('\n')
    const taken = props.declaration ? source.textOf(props.declaration) : ''
    const code = `${source.code.replace(taken, '').replaceAll(/\/\*[^]*?\*\/|\/\/.*/g, '')}\n${template}`
    const [, whole] = /^(\w+) = /.exec(taken) ?? /\.\.\.(\w+)[^]*defineProps/.exec(taken) ?? []
    // What a detail hands on there is what all details have.
    const own = code.replaceAll(/useRecord\(.*/g, '')
    const handsOn = whole && names(own.replaceAll(`${whole}.`, ''), whole)
    const isUsed = (name: string) => {
      if (events.names.includes(`update:${name}`)) return true
      const [, renamed = name] = new RegExp(`\\b${name}: (\\w+)[^]*defineProps`).exec(taken) ?? []
      return handsOn || names(code, renamed) || names(template, name) || code.includes(`${whole}.${name}`)
    }
    const isTold = (event: string) => code.includes(`'${event}'`) || /\(.*\bemit\)/.test(own)
    const idle = [
      ...props.names.filter((name) => !isUsed(name)),
      ...events.names.filter((name) => !isTold(name)),
    ]
    unused.push(...idle.map((name) => `${source.file}: ${name}`))
  }
  expect(checked).toBeGreaterThan(1500)
  expect(unused).toEqual([])
})

/** Whoever shows these there has nothing on the screen that their news would change. */
const NO_NEWS = [
  'views/cloud/DriveFiles.vue: CloudShareDialog changed', // files don't show their shares
  'views/fin/currency/index.vue: voucher-detail changed', // tells what an action has booked
  'views/profile/index.vue: password-form saved', // it empties itself
  'views/scm/customer/index.vue: import-modal success', // prices, which a drawer reads when it opens
]

it('who shows a form or a dialog listens to what it has done', () => {
  const kebabCase = (name: string) => name.replaceAll(/(?<!^)[A-Z]/g, '-$&').toLowerCase()
  const tellers = sources.flatMap((source) => {
    const text = /defineEmits<[^]*?>\(\)/.exec(source.code)?.[0] ?? ''
    const names = [
      ...declaredBy(source, 'defineEmits').names,
      ...(text.includes('DetailEvents') ? ['changed'] : []),
    ]
    // A reversal is told as a change, too.
    const done = names.filter((name) => /^(?!update:|reversed).*(ed|success|done|sent)$/.test(name))
    return done.length ? [{ file: source.file, tag: kebabCase(basename(source.file, '.vue')), done }] : []
  })
  const deaf: string[] = []
  let checked = 0
  for (const { file, template } of sources) {
    const visit = (node: TemplateNode) => {
      if (!('tag' in node)) return
      const called = tellers.filter(({ tag }) => tag === kebabCase(node.tag))
      const near = called.find((each) => dirname(each.file) === dirname(file))
      const { done = [] } = near ?? called.find((each) => each.file.startsWith('components')) ?? {}
      const heard = node.props.flatMap((prop) => {
        if (!('exp' in prop) || !/^(on|bind)$/.test(prop.name)) return []
        return prop.arg ? camelize(prop.arg.loc.source) : 'all'
      })
      checked += done.length
      // What is the whole of a component hears its listeners.
      if (!heard.includes('all') && !template.every((root) => root === node || root.type !== 1))
        deaf.push(
          ...done.filter((name) => !heard.includes(name)).map((name) => `${file}: ${node.tag} ${name}`),
        )
      node.children.forEach(visit)
    }
    template.forEach(visit)
  }
  expect(checked).toBeGreaterThan(300)
  expect(deaf.filter((fault) => !NO_NEWS.includes(fault))).toEqual([])
})

it('a list that makes its own request sends every filter of its search', () => {
  const unsent: string[] = []
  let checked = 0
  for (const source of sources) {
    if (!/\bparams: /.test(source.code)) continue
    const template = source.template.flatMap(codeIn).join('\n')
    const declared = new Map<string, Code>()
    const [filters, sent] = [new Set<string>(), new Set<string>()]
    source.inspect((piece) => piece.id?.name && declared.set(piece.id.name, piece.init ?? piece))
    source.inspect(({ callee, arguments: [, query, options] = [] }) => {
      const option = options?.properties?.find(({ key }) => key?.name === 'params')?.value as Code | undefined
      const params = declared.get(option?.name ?? '') ?? option
      if (!/^use(Unpaged)?Table$/.test(callee?.name ?? '') || !params?.params) return
      const [given, made] = [
        params.params.map((each) => source.textOf(each)).join(),
        source.textOf(params.body!),
      ]
      const rest = /^\w+$|(?<=\.\.\.)\w+/.exec(given)?.[0]
      const sendsRest = rest && names(made.replaceAll(`${rest}.`, ''), rest)
      const isSent = (field: string) =>
        names(made, field) ||
        made.includes(`${rest}.${field}`) ||
        given.includes(`${field}: `) ||
        (sendsRest && !names(given, field))
      const ofSearch = new RegExp(`^${source.textOf(query!)}\\.(\\w+)$`, 'gm')
      for (const [, field] of template.matchAll(ofSearch)) {
        filters.add(field!)
        if (isSent(field!)) sent.add(field!)
      }
    })
    checked += filters.size
    unsent.push(
      ...[...filters].filter((field) => !sent.has(field)).map((field) => `${source.file}: ${field}`),
    )
  }
  expect(checked).toBeGreaterThan(50)
  expect(unsent).toEqual([])
})

/** Such as `[] as Row[]`, `new Map<string, Row>()` or `{ records: [], total: 0 }`. */
function isEmpty({ type, value, expression, elements, properties, callee, arguments: given }: Code): boolean {
  if (expression) return isEmpty(expression)
  if (type === 'NewExpression') return /^(Map|Set)$/.test(callee!.name ?? '') && !given!.length
  return (
    value === 0 ||
    elements?.length === 0 ||
    !!properties?.every((each) => each.value && isEmpty(each.value as Code))
  )
}

// What may be missing is undefined then: whoever uses it has to say what becomes of that.
it('no failed request passes for an empty answer', () => {
  const silent: string[] = []
  for (const source of all) {
    if (!/\bcatch\b/.test(source.code)) continue
    source.inspect((piece, around) => {
      const given = piece.type === 'ReturnStatement' ? piece.argument : (piece.right ?? piece.body)
      if (!given || !isEmpty(given)) return
      const isFailure = (part: Code, index: number) =>
        part.type === 'CatchClause'
          ? source.textOf(around[index - 1]!).includes('await ') && !/\bfailed\b/.test(source.textOf(part))
          : part.callee && part.callee.end < piece.start && source.textOf(part.callee).endsWith('.catch')
      if (around.some(isFailure)) silent.push(`${source.file}: ${source.textOf(piece)}`)
    })
  }
  expect(silent).toEqual([])
})

/** The limits of a line's fields that no rule of a form item knows as well. */
function looseLimits(node: TemplateNode, rules?: string): string[] {
  if (!('tag' in node)) return []
  const given = (name: string) =>
    node.props.find((prop) => 'rawName' in prop && prop.rawName === name)?.loc.source ?? ''
  const isOfLine = (code = '') => /\b(line|part|record)\b/.test(code)
  const known = node.tag === 'a-form-item' ? given(':rules') : rules
  const own = isOfLine(given(':max')) && !isOfLine(known) ? [given(':max')] : []
  return [...own, ...node.children.flatMap((child) => looseLimits(child, known))]
}

it('what a line has left is a rule of its form, which asks the lines that are not drawn, too', () => {
  const tables = sources.filter(({ text }) => /<(line-items-table|portal-lines)\b/.test(text))
  const loose = tables.flatMap(({ file, template }) =>
    template.flatMap((node) => looseLimits(node)).map((limit) => `${file}: ${limit}`),
  )
  expect(tables.length).toBeGreaterThan(30)
  // Its lines are checked together before they are settled.
  expect(loose).toEqual(['views/scm/consign/ConsignLines.vue: :max="record.available"'])
})

/** What changes records in a template though no condition stands on it or around it. */
function offeredToAll(node: TemplateNode): string[] {
  if (!('tag' in node)) return []
  const directives = node.props.filter((prop) => 'exp' in prop)
  if (directives.some(({ name }) => /^(if|else)/.test(name))) return []
  const own = directives.flatMap(({ name, rawName, exp }) => {
    const code = exp?.loc.source ?? ''
    const changes =
      name === 'on' && node.tag.endsWith('button') && /\b(openCreate|openEdit|remove)\(/.test(code)
    return changes || (rawName === ':remove-selected' && !code.includes('&&')) ? `${rawName}="${code}"` : []
  })
  return [...own, ...node.children.flatMap(offeredToAll)]
}

it('no page lets everybody add, edit or delete, also where another button asks for the same right', () => {
  const offers = sources
    .filter(({ file }) => /(index|Page|Detail)\.vue$/.test(file))
    .flatMap(({ file, template }) => template.flatMap(offeredToAll).map((offer) => `${file}: ${offer}`))
  expect(offers).toEqual([])
})

/** A figure of a record by itself where a condition or a sum stands, alone or as a member of something. */
const BARE_FIGURE =
  /(?:!|[\w)\]] \+=? )(?:[\w?!]+\.)*(\w+(?:Amount|Balance|Tokens))\b(?!\()|(?<![\w(])(?:[\w?!]+\.)*(\w+(?:Amount|Balance|Tokens)) ?(?:&&|\?(?![.?:])|\+ )/g

it('a figure that a server sends as text is a number before it is asked or added: "0.00" would count as something', () => {
  const bare = sources.flatMap(({ file, text }) =>
    [...text.matchAll(BARE_FIGURE)]
      // What the file has calculated is a number.
      .filter(([, one, other]) => !text.includes(`const ${one ?? other} =`))
      .map(([found]) => `${file}: ${found} needs toNumber`),
  )
  expect(bare).toEqual([])
})
