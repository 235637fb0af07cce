/*
 * Keeps the templates that contracts are printed with, and decides which of them a contract may
 * use. The presets fill the table as built-in rows that cannot be changed; added templates pass
 * `checked` before they are stored. `templateFor` hands a copy to the signing code, while the
 * preview route draws sample values through the same PDF renderer that real contracts use.
 */
import type {
  ContractTemplate,
  ContractTemplateCatalog,
  ContractTemplateFields,
  ContractTemplateKind,
  ContractTemplateOption,
} from '../../../../src/api/scm/contractTemplate.ts'
import { FileAnswer, Refusal } from '../../../answers.ts'
import { defineModule } from '../../../module.ts'
import { themes } from '../../../print/themes.ts'
import { defineTable, type Database } from '../../../state.ts'
import { templatesGroup } from '../../system/menuGroups.ts'
import { PLACEHOLDER, renderContract } from './pdf.ts'

/**
 * Six headings, matching the cells of each items row and the column shares in the PDF.
 */
export const ITEMS_HEAD = ['序号', '物料', '数量', '含税单价', '税率', '金额']

/** The variables by group, each with its value in the preview. */
const SAMPLE: Record<string, Record<string, string>> = {
  contract: {
    contractNo: 'HT202601150001',
    contractName: '传感器年度供货合同',
    startDate: '2026-01-15',
    endDate: '2027-01-14',
    sourceOrderNo: 'PO202601100003',
  },
  party: {
    companyName: '示例科技有限公司',
    partnerName: '示例电子有限公司',
    companySigner: '张明',
    companySignedTime: '2026-01-15 10:30:00',
  },
  amount: {
    currency: 'CNY',
    totalAmount: '36,500.00',
    amountLimit: '200,000.00',
    wholeDiscount: '0.00',
    paymentDays: '30',
    paymentTerms: '月结 30 天，银行转账',
  },
  terms: { terms: '供方按订单约定的日期送货，质保期为验收合格后十二个月。', remark: '本页为示例数据。' },
  items: { items: '' },
}
/**
 * Besides filling the preview, its keys are the list of variables that `checked` accepts. A
 * variable added here needs a value in `paperOf` as well, or it prints as nothing in real
 * contracts.
 */
const SAMPLE_VALUES: Record<string, string> = Object.assign({}, ...Object.values(SAMPLE))
/**
 * The amounts agree with the sample total: 500 × 45 + 1,000 × 14 = 36,500.
 */
const SAMPLE_ITEMS = [
  ITEMS_HEAD,
  ['1', 'SEN-100 温湿度传感器', '500 只', '45.00', '13%', '22,500.00'],
  ['2', 'CBL-020 屏蔽连接线', '1,000 根', '14.00', '13%', '14,000.00'],
]

/**
 * `us` and `them` name the two roles, which swap sides: the company is the buyer in a purchase and
 * the supplier in a sale.
 */
function preset(kind: ContractTemplateKind, name: string, us: string, them: string, theme: string) {
  // Line breaks count, since the renderer works line by line. The items variable has to stand
  // alone on its line to become the table.
  const content = `合同名称：{{contractName}}
合同编号：{{contractNo}}
${us}：{{companyName}}
${them}：{{partnerName}}

双方经协商一致，订立本合同。

一、标的与价格（币种：{{currency}}）
{{items}}
价税合计：{{totalAmount}}    整单优惠：{{wholeDiscount}}    金额上限：{{amountLimit}}

二、有效期
自 {{startDate}} 起至 {{endDate}} 止。

三、结算
账期（天）：{{paymentDays}}    付款条款：{{paymentTerms}}

四、其他约定
{{terms}}`
  const footer = '本合同自双方签署之日起生效，双方各自保存电子文本。'
  return {
    name: `${name}模板`,
    kind,
    theme,
    title: name,
    content,
    footer,
    fontSize: 11,
    margin: 20,
    enabled: true,
  }
}

const PRESETS: ContractTemplateFields[] = [
  preset('PURCHASE', '采购合同', '需方', '供方', 'ledger'),
  preset('SALES', '销售合同', '供方', '需方', 'panels'),
  preset('GENERAL', '合同', '甲方', '乙方', 'standard'),
]

/**
 * Rows are copies, so the presets stay as they are whatever happens to the table.
 */
export const contractTemplates = defineTable<ContractTemplate>(() =>
  PRESETS.map((fields) => ({ ...fields, builtIn: true })),
)

/**
 * General templates suit either kind of contract; without a kind, only they are offered.
 */
const offered = (db: Database, kind: string | undefined) =>
  db(contractTemplates).rows.filter((row) => row.enabled && [kind, 'GENERAL'].includes(row.kind))

/** Without an id, the standard layout. */
export function templateFor(db: Database, kind: ContractTemplateKind, id?: number): ContractTemplateFields {
  // Reads the preset and not the table, so this layout is there whichever rows are enabled. An id
  // of 0 or NaN counts as none.
  if (!id) return { ...PRESETS.find((each) => each.kind === kind)!, theme: 'standard' }
  // Looked up among the offered rows, so an id that is disabled or belongs to the other kind is
  // refused even though it exists.
  const template = offered(db, kind).find((row) => row.id === id)
  if (!template)
    throw new Refusal(
      '该模板已停用或不适用于本合同',
      'The template is disabled or does not suit this contract',
    )
  // The copy goes into a stored paper, which must not follow later edits of the template.
  return { ...template }
}

function checked(body: ContractTemplateFields): ContractTemplateFields {
  const { name, kind, theme, title, content, fontSize, margin } = body
  const footer = body.footer ?? ''
  // Both ends are included: font sizes from 9 to 16 and margins from 10 to 30 mm pass, null fails.
  const isWithin = (value: number | null, min: number, max: number) =>
    value != null && value >= min && value <= max
  const isComplete = [name, title, content].every((text) => typeof text === 'string' && text.trim())
  // `hasOwn` keeps out names that every object inherits, such as toString.
  const isKnown = PRESETS.some((each) => each.kind === kind) && Object.hasOwn(themes, theme)
  if (!isComplete || !isKnown || !isWithin(fontSize, 9, 16) || !isWithin(margin, 10, 30)) {
    throw new Refusal('模板内容不完整', 'The template is incomplete')
  }
  // Catches a mistyped variable on saving; in a finished contract it would silently print as
  // nothing.
  for (const [, key] of `${title} ${content} ${footer}`.matchAll(PLACEHOLDER)) {
    if (!Object.hasOwn(SAMPLE_VALUES, key!))
      throw new Refusal(`不支持的变量：${key}`, `Unsupported variable: ${key}`)
  }
  // Built field by field, so an id or a `builtIn` flag sent in the body is not stored.
  return { name, kind, theme, title, content, footer, fontSize, margin, enabled: Boolean(body.enabled) }
}

/**
 * Returns the id so that it can stand inside the update and remove calls, which then do not run
 * for a built-in row.
 */
function own(db: Database, id: number): number {
  if (!db(contractTemplates).get(id).builtIn) return id
  throw new Refusal('系统内置模板不能修改或删除', 'A built-in template cannot be changed or deleted')
}

const BASE = '/system/contract-template'
const needs = (action: string) => ({ perm: `sys:contractTemplate:${action}` })

export default defineModule({
  name: 'scm',
  menus: {
    '/system': [
      templatesGroup({
        id: 116,
        name: ['合同模板', 'Contract Templates'],
        path: 'contract-template',
        component: 'scm/contractTemplate/index',
        icon: 'FileTextOutlined',
        perms: 'sys:contractTemplate:list',
        buttons: {
          'sys:contractTemplate:add': ['新增', 'Add'],
          'sys:contractTemplate:edit': ['修改', 'Edit'],
          'sys:contractTemplate:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  routes({ db, get, post, put, del }) {
    get<ContractTemplate[]>(BASE, () => db(contractTemplates).rows, needs('list'))
    // `variables` pairs each name with its group, taken from the sample values, so the editor
    // offers just what `checked` accepts.
    get<ContractTemplateCatalog>(
      `${BASE}/catalog`,
      () => ({
        variables: Object.entries(SAMPLE).flatMap(([group, values]) =>
          Object.keys(values).map((key) => ({ key, group })),
        ),
        themes: Object.entries(themes).map(([key, { accent, fill }]) => ({ key, accent, fill })),
        presets: PRESETS,
      }),
      needs('list'),
    )
    // Asks for the right to sign either kind of contract, not for rights on templates, and gives
    // only what is needed to choose one.
    get<ContractTemplateOption[]>(
      `${BASE}/options`,
      ({ query }) =>
        offered(db, query.kind).map(({ id, name, kind, builtIn }) => ({ id, name, kind, builtIn })),
      { perm: ['scm:contract:sign', 'scm:salesContract:sign'] },
    )
    post<ContractTemplate, ContractTemplateFields>(
      BASE,
      ({ body }) => db(contractTemplates).insert({ ...checked(body), builtIn: false }),
      needs('add'),
    )
    put<ContractTemplate, ContractTemplateFields>(
      `${BASE}/:id`,
      ({ id, body }) => db(contractTemplates).update(own(db, id), checked(body)),
      needs('edit'),
    )
    del(`${BASE}/:id`, ({ id }) => db(contractTemplates).remove([own(db, id)]), needs('remove'))
    post<FileAnswer, ContractTemplateFields>(
      `${BASE}/preview`,
      async ({ body }) => {
        // Draws the template as sent, without storing it. There is no signature, so the signing
        // lines at the end stay blank.
        const paper = { template: checked(body), values: SAMPLE_VALUES, items: SAMPLE_ITEMS }
        return new FileAnswer(await renderContract(paper), 'application/pdf')
      },
      needs('list'),
    )
  },
})
