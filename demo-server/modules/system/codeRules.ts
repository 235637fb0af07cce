/*
 * Lists the document numbering rules that the loaded modules declare and lets an administrator
 * override their format. Declarations stay untouched: an override is stored under the rule's key,
 * and deleting it removes only that. The list merges both, with a sample number for each rule.
 */
import type { CodeFormat, CodeRule } from '../../../src/api/system/codeRule.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { topMenus } from '../../menus.ts'
import { defineModule, loadedModules } from '../../module.ts'
import { codeRuleOf, customCodeFormats, formatCode } from '../../numbers.ts'
import { settingsGroup } from './menuGroups.ts'

const DATE_FORMATS = ['YYYYMMDD', 'YYMMDD', 'YYYYMM', 'YYMM', 'YYYY', 'NONE']
const RESET_CYCLES = ['DAY', 'MONTH', 'YEAR', 'NEVER']

/**
 * A missing prefix becomes an empty string and fails, since one to eight characters are needed:
 * "SO-1" passes, "so" does not.
 */
const isValid = ({ prefix, dateFormat, seqLength, resetCycle }: CodeFormat) =>
  /^[A-Z0-9-]{1,8}$/.test(prefix ?? '') &&
  DATE_FORMATS.includes(dateFormat) &&
  RESET_CYCLES.includes(resetCycle) &&
  [3, 4, 5, 6, 7, 8].includes(seqLength)

/**
 * Copies just these four fields, in a fixed order. The order matters because the list compares two
 * formats as JSON text, and the copying keeps any extra properties of a request body out of the
 * store.
 */
const formatOf = ({ prefix, dateFormat, seqLength, resetCycle }: CodeFormat): CodeFormat => ({
  prefix,
  dateFormat,
  seqLength,
  resetCycle,
})

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      settingsGroup({
        id: 1015,
        name: ['单据编号规则', 'Document Numbering'],
        path: 'code-rule',
        component: 'system/code-rule/index',
        icon: 'OrderedListOutlined',
        perms: 'sys:codeRule:list',
        buttons: { 'sys:codeRule:edit': ['编辑编号规则', 'Edit numbering rules'] },
      }),
    ],
  },

  routes({ db, get, put, del }) {
    const editing = { perm: 'sys:codeRule:edit' }

    /** In the order of the menus that their modules stand under. */
    const declared = () =>
      db(loadedModules)
        .flatMap(({ name, codeRules = {} }) => {
          // A module without a top menu gets position -1, so its rules sort first and its own name
          // stands in for the menu's.
          const position = topMenus.findIndex(({ path }) => path === `/${name}`)
          const menu = topMenus[position]?.name ?? ([name, name] as const)
          return Object.entries(codeRules).map(([key, rule]) => ({ key, rule, menu, position }))
        })
        .toSorted((a, b) => a.position - b.position)

    get<CodeRule[]>(
      '/system/code-rule',
      ({ say }) =>
        declared().map(({ key, rule, menu }) => {
          // The format in effect for the key; the sample number below uses it with today's date
          // and sequence number 1.
          const format = formatOf(codeRuleOf(db, key))
          return {
            ...format,
            key,
            name: say(...rule.name),
            module: say(...menu),
            example: formatCode(format, day(), 1),
            customized: JSON.stringify(format) !== JSON.stringify(formatOf(rule)),
          }
        }),
      { perm: 'sys:codeRule:list' },
    )
    put<void, CodeFormat>(
      '/system/code-rule/:key',
      ({ params, body }) => {
        // Without this, an override could be stored for a key that no module declares.
        if (!declared().some(({ key }) => key === params.key)) throw new NotFound()
        if (!isValid(body)) throw new Refusal('编号规则不正确', 'The numbering rule is not valid')
        db(customCodeFormats).set(params.key!, formatOf(body))
      },
      editing,
    )
    del('/system/code-rule/:key', ({ params }) => void db(customCodeFormats).delete(params.key!), editing)
  },
})
