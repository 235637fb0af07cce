/*
 * Serves dictionaries, the lists of options that forms choose from, and lets them be edited. Types
 * and items are seeded from what the loaded modules declare, and an item refers to its dictionary
 * by the type code. Two sets of routes edit the same items: one for dictionaries at large and one
 * restricted to business dictionaries, which adds its own test and then runs the shared one.
 */
import type { DictItem, DictType } from '../../../src/api/system/dict.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, loadedModules, type Call } from '../../module.ts'
import type { ResourceOptions } from '../../module.ts'
import { bySort, defineTable, type Row } from '../../state.ts'
import { templatesGroup } from './menuGroups.ts'

/**
 * Whether an item was renamed is not stored; it is worked out on each read against the declared
 * label.
 */
type ItemRow = Required<Omit<DictItem, 'renamed'>> & Row & { value: string }

const types = defineTable<DictType>((db) =>
  db(loadedModules)
    .flatMap((module) => Object.entries(module.dicts ?? {}))
    .map(([type, { name, kind }]) => ({ type, name, kind, status: 1, remark: '' })),
)

/**
 * Items are numbered from 1 in the order declared. Only those of business dictionaries are marked
 * as built in; items of system dictionaries need no mark, because the checks below protect them by
 * the kind of their dictionary.
 */
export const dictItems = defineTable<ItemRow>((db) =>
  db(loadedModules)
    .flatMap((module) => Object.entries(module.dicts ?? {}))
    .flatMap(([dictType, dictionary]) =>
      dictionary.items.map((item, index) => ({
        ...item,
        dictType,
        sort: index + 1,
        status: 1,
        remark: '',
        builtin: dictionary.kind === 'BUSINESS' ? 1 : 0,
      })),
    ),
)

export default defineModule({
  name: 'system',
  partners: true,
  tenants: true,
  menus: {
    '/system': [
      templatesGroup(
        {
          id: 1010,
          name: ['数据字典', 'Dictionaries'],
          path: 'dict',
          component: 'system/dict/index',
          icon: 'BookOutlined',
          perms: 'sys:dict:list',
          buttons: {
            'sys:dict:add': ['新增字典', 'Add dictionaries'],
            'sys:dict:edit': ['编辑字典', 'Edit dictionaries'],
            'sys:dict:remove': ['删除字典', 'Delete dictionaries'],
          },
        },
        {
          id: 352,
          name: ['业务选项', 'Business Dictionaries'],
          path: 'biz-dict',
          component: 'system/biz-dict/index',
          icon: 'TagsOutlined',
          perms: 'sys:bizdict:list',
          roles: ['gm'],
          buttons: { 'sys:bizdict:edit': ['维护业务选项', 'Edit business options'] },
        },
      ),
    ],
  },

  routes({ db, get, resource }) {
    const typeOf = (type: string | undefined) => db(types).rows.find((row) => row.type === type)
    const kindOf = (type: string) => typeOf(type)?.kind

    // Reads the labels from the module declarations and not from the table, since the table may
    // hold edited ones.
    const labelsOf = (type = '') => {
      const modules = db(loadedModules)
      const items = modules.flatMap(({ dicts }) => dicts?.[type]?.items ?? [])
      return new Map(items.map(({ value, label }) => [value, label]))
    }
    /** What is switched off still names the records that have it. */
    get<DictItem[]>('/system/dict/data/type/:type', ({ params: { type } }) => {
      // A dictionary that is off overrides the status of its items in the answer alone. The stored
      // statuses stay, so they show again once it is switched on.
      const isOff = typeOf(type)?.status === 0
      const labels = labelsOf(type)
      return db(dictItems)
        .rows.filter((item) => item.dictType === type)
        .toSorted((a, b) => a.sort - b.sort)
        .map((item) => ({
          ...item,
          status: isOff ? 0 : item.status,
          renamed: item.label !== labels.get(item.value),
        }))
    })

    resource('/system/dict/type', types, {
      perms: 'sys:dict',
      labels: { name: ['字典名称', 'Name'], type: ['字典类型', 'Type'] },
      required: ['name', 'type'],
      unique: ['type'],
      search: ['name', 'type'],
      sort: (a, b) => a.id - b.id,
      // A new dictionary passes straight through. On an update the type and kind are put back to
      // their old values, because items refer to the type by its code and the kind decides what
      // may be changed.
      check(values, old) {
        if (!old) return
        Object.assign(values, { type: old.type, kind: old.kind })
        if (old.kind === 'SYSTEM' && values.status === 0)
          throw new Refusal(`${old.name}是系统字典，不能停用`, `${old.type} belongs to the system`)
      },
      // Both refusals come before the removal, so a refused deletion loses no items. Otherwise the
      // items go along with the dictionary and none is left pointing at a missing type.
      removing(row) {
        const items = db(dictItems).rows.filter(({ dictType }) => dictType === row.type)
        // Forms live on what came with the system.
        if (row.kind === 'SYSTEM' || items.some(({ builtin }) => builtin))
          throw new Refusal(`${row.name}是内置字典，不能删除`, `${row.type} is built in`)
        db(dictItems).remove(items.map(({ id }) => id))
      },
    })

    const itemOptions: ResourceOptions<ItemRow, ItemRow> = {
      labels: { label: ['标签', 'Label'], value: ['键值', 'Value'] },
      required: ['dictType', 'label', 'value'],
      sort: bySort,
      filters: { dictType: (row, type) => row.dictType === type },
      // The fixed values are restored first and duplicates are looked for afterwards, so the
      // comparison sees what will really be stored.
      check(values, old) {
        // Set here whatever the request says: a new item is never built in, and an existing one
        // keeps its mark.
        values.builtin = old?.builtin ?? 0
        if (old) {
          const locked = kindOf(old.dictType) === 'SYSTEM'
          values.dictType = old.dictType
          // A built-in business item can still be renamed or switched off, but its value stays as
          // records may hold it. In a system dictionary the status is fixed too.
          if (locked || old.builtin) values.value = old.value
          if (locked) values.status = old.status
        }
        // An update may carry only some of the fields; the old row fills in the rest before the
        // comparison.
        const next = { ...old, ...values }
        // The same value may occur in two dictionaries, but only once within one. The row being
        // edited does not count against itself.
        const same = (row: ItemRow) =>
          row !== old && row.dictType === next.dictType && row.value === next.value
        if (db(dictItems).rows.some(same)) throw new Refusal('键值已存在', 'The value already exists')
        if (!old && kindOf(next.dictType!) === 'SYSTEM') {
          throw new Refusal('系统字典不能新增选项', 'System dictionaries take no new items')
        }
      },
      removing(row) {
        if (row.builtin || kindOf(row.dictType) === 'SYSTEM') {
          throw new Refusal(`“${row.label}”是内置选项，不能删除`, `"${row.value}" is built in`)
        }
      },
    }
    resource('/system/dict/data', dictItems, { ...itemOptions, perms: 'sys:dict' })

    get('/system/biz-dict/types', () => db(types).rows.filter((type) => type.kind === 'BUSINESS'), {
      perm: 'sys:bizdict:list',
    })
    // An absent type passes, so a list can be read without the filter.
    const isBusiness = (type: string | undefined) => {
      if (type && kindOf(type) !== 'BUSINESS') throw new Refusal('不是业务字典', 'Not a business dictionary')
    }
    resource('/system/biz-dict/data', dictItems, {
      ...itemOptions,
      filters: {
        // The dictionary's kind is tested along with each row, so asking for another kind is
        // refused as soon as there is a row to filter.
        dictType: (row: ItemRow, type: string, call: Call) => {
          isBusiness(call.query.dictType)
          return row.dictType === type
        },
      },
      check(values, old, call) {
        // The type of the stored row comes first, so an edit cannot name a business dictionary to
        // reach an item of another kind.
        isBusiness(old?.dictType ?? values.dictType)
        itemOptions.check?.(values, old, call)
      },
      perms: { read: 'sys:bizdict:list', write: 'sys:bizdict:edit' },
    })
  },
})
