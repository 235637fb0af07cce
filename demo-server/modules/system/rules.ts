/*
 * Shows and changes business rules and system parameters. Rules are declared by the loaded
 * modules, and only edited values are stored here, so rule looks for an edited value first and
 * then takes the default. Parameters come from the settings state and are saved through configure.
 * Both lists pass through inLanguage for their texts.
 */
import type { BizRule as ShownRule } from '../../../src/api/system/bizRule.ts'
import type { SystemParam } from '../../../src/api/system/config.ts'
import { Refusal, type Text } from '../../answers.ts'
import { defineModule, loadedModules, type BizRule, type Call } from '../../module.ts'
import { configure, settings } from '../../settings.ts'
import { defineState, type Database } from '../../state.ts'
import { settingsGroup } from './menuGroups.ts'

/** The values that differ from their default, by key. */
const changed = defineState(() => new Map<string, string>())

/**
 * Gathered anew at each call; modules without rules add nothing.
 */
const rulesOf = (db: Database): BizRule[] => db(loadedModules).flatMap((module) => module.rules ?? [])

/** The value of a business rule as text. */
export function rule(db: Database, key: string): string {
  // If two modules declare the same key, the first one loaded wins.
  const found = rulesOf(db).find((each) => each.key === key)
  if (!found) throw new Error(`No business rule ${key}`)
  // Only a missing entry falls back to the default; an empty text that was stored is returned as
  // it is.
  return db(changed).get(key) ?? found.defaultValue
}

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      settingsGroup(
        {
          id: 109,
          name: ['系统参数', 'System Parameters'],
          path: 'config',
          component: 'system/config/index',
          icon: 'ControlOutlined',
          perms: 'sys:config:list',
          buttons: { 'sys:config:edit': ['修改参数', 'Edit parameters'] },
        },
        {
          id: 346,
          name: ['业务规则', 'Business Rules'],
          path: 'biz-rule',
          component: 'system/biz-rule/index',
          icon: 'PartitionOutlined',
          perms: 'sys:bizRule:list',
          roles: ['gm'],
          buttons: { 'sys:bizRule:edit': ['修改业务规则', 'Edit business rules'] },
        },
      ),
    ],
  },

  routes({ db, get, put }) {
    get<Record<string, string>>('/system/biz-rule/values', ({ query }) => {
      const keys = (query.keys ?? '').split(',')
      // Unknown keys are filtered out here, because rule would throw on them and fail the whole
      // request.
      const known = rulesOf(db).filter((each) => keys.includes(each.key))
      return Object.fromEntries(known.map(({ key }) => [key, rule(db, key)]))
    })
    get<ShownRule[]>(
      '/system/biz-rule',
      ({ say }) =>
        rulesOf(db).map((each) => {
          // Modified is judged by the value, so a rule saved with its default text counts as
          // unchanged.
          const value = rule(db, each.key)
          return {
            ...inLanguage(each, say),
            module: say(...each.module),
            columns: each.columns?.map((column) => ({ ...column, label: say(...column.label) })),
            value,
            modified: value !== each.defaultValue,
          }
        }),
      { perm: 'sys:bizRule:list' },
    )
    put<void, Record<string, string>>(
      '/system/biz-rule',
      ({ body }) => {
        expectNumbers(rulesOf(db), body)
        // Called only for its error on an unknown key. It runs before the loop that writes, so a
        // request with one bad key changes nothing.
        for (const key of Object.keys(body)) rule(db, key)
        for (const [key, value] of Object.entries(body)) db(changed).set(key, String(value))
      },
      { perm: 'sys:bizRule:edit' },
    )

    get<SystemParam[]>(
      '/system/config',
      ({ say }) =>
        db(settings).map((each) => ({
          ...inLanguage(each, say),
          groupLabel: say(...each.groupLabel),
          modified: each.value !== each.defaultValue,
        })),
      { perm: 'sys:config:list' },
    )
    put<void, Record<string, string>>('/system/config', ({ body }) => configure(db, body), {
      perm: 'sys:config:edit',
    })
  },
})

/** The modules calculate with these, so none may be left empty. */
function expectNumbers(rules: BizRule[], values: Record<string, string>): void {
  // Rules absent from the request are not checked, so a few can be saved on their own.
  for (const { key, type, label, columns = [] } of rules.filter((each) => each.key in values)) {
    const text = String(values[key])
    // A table is text with rows split by ';' and cells by ','. In '0,3;1000,' the second row lacks
    // its second cell, which is refused unless that column is nullable. A cell of '0' is text and
    // counts as filled.
    const isIncomplete =
      type === 'TABLE'
        ? text.split(';').some((row) => columns.some(({ nullable }, at) => !nullable && !row.split(',')[at]))
        : text === ''
    if (isIncomplete) throw new Refusal(`请填写完整「${label[0]}」`, `Complete "${label[1]}"`)
  }
}

/**
 * What rules and parameters have in common, so that one function can translate both.
 */
interface Labelled {
  label: Text
  remark?: Text
  options?: [value: string, label: Text][]
}

/**
 * The spread keeps all other fields, and the translated ones replace their pairs. A missing remark
 * or options stays undefined.
 */
const inLanguage = <T extends Labelled>(entry: T, say: Call['say']) => ({
  ...entry,
  label: say(...entry.label),
  remark: entry.remark && say(...entry.remark),
  options: entry.options?.map(([value, label]) => ({ value, label: say(...label) })),
})
