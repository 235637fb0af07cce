/*
 * Keeps the definitions of extra fields for business records, and the values that each record
 * holds for them. Definitions are a table edited through the resource routes; values sit in a map
 * under a key made of business type and id. Reading or writing values first goes through the
 * record check, so access to the values follows access to the record itself.
 */
import type { CustomFieldDef, CustomFieldValues } from '../../../src/api/system/customField.ts'
import { Refusal, type Text } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineState, defineTable } from '../../state.ts'
import { templatesGroup } from './menuGroups.ts'
import { expectRecord } from './recordAccess.ts'

/**
 * The codes offered as business types, with their names in both languages.
 */
const bizTypes: Record<string, Text> = {
  wms_material: ['物料', 'Material'],
  scm_customer: ['客户', 'Customer'],
  scm_supplier: ['供应商', 'Supplier'],
  scm_sales: ['销售订单', 'Sales order'],
  scm_purchase: ['采购订单', 'Purchase order'],
}

type Field = Required<CustomFieldDef>

/**
 * Seeds four sample definitions; each spreads the shared defaults first, so what it sets itself
 * wins.
 */
const fields = defineTable<Field>(() => {
  const plain = { options: null, required: 0, showInList: 0, status: 1, remark: null }
  return [
    {
      ...plain,
      bizType: 'wms_material',
      fieldKey: 'envGrade',
      label: '环保等级',
      fieldType: 'SELECT',
      options: 'RoHS, RoHS 2.0, 无卤',
      showInList: 1,
      sort: 1,
    },
    {
      ...plain,
      bizType: 'wms_material',
      fieldKey: 'netWeight',
      label: '净重（g）',
      fieldType: 'NUMBER',
      sort: 2,
    },
    {
      ...plain,
      bizType: 'scm_customer',
      fieldKey: 'shippingMark',
      label: '唛头要求',
      fieldType: 'TEXTAREA',
      remark: '打印在外箱标签上',
      sort: 1,
    },
    {
      ...plain,
      bizType: 'scm_customer',
      fieldKey: 'vatVerified',
      label: '开票资料已核对',
      fieldType: 'BOOL',
      showInList: 1,
      sort: 2,
    },
  ]
})

/** The values of each record, by business type and id. */
const values = defineState(() => new Map<string, CustomFieldValues>())

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      templatesGroup({
        id: 1011,
        name: ['自定义字段', 'Custom Fields'],
        path: 'custom-field',
        component: 'system/custom-field/index',
        icon: 'FormOutlined',
        perms: 'sys:customField:list',
        buttons: { 'sys:customField:edit': ['维护自定义字段', 'Edit custom fields'] },
      }),
    ],
  },

  routes({ db, get, post, put, resource }) {
    // Without a business type it returns the fields of all types. Rows are ordered by type, then
    // by sort number within a type; the sorting works on a copy, so the table keeps its order.
    const listed = (bizType: string | undefined) =>
      db(fields)
        .rows.filter((field) => !bizType || field.bizType === bizType)
        .toSorted((a, b) => a.bizType.localeCompare(b.bizType) || a.sort - b.sort)

    // Forms get the fields with status 1; the route after this one also returns those switched
    // off.
    get<CustomFieldDef[]>('/system/custom-field', ({ query }) =>
      listed(query.bizType).filter((field) => field.status === 1),
    )
    get<CustomFieldDef[]>('/system/custom-field/all', ({ query }) => listed(query.bizType))
    get('/system/custom-field/types', ({ say }) =>
      Object.entries(bizTypes).map(([code, name]) => ({ code, name: say(...name) })),
    )
    resource('/system/custom-field', fields, {
      only: ['create', 'update', 'remove'],
      perms: { write: 'sys:customField:edit' },
      labels: {
        label: ['字段名称', 'Label'],
        fieldKey: ['字段标识', 'Key'],
        bizType: ['业务类型', 'Business type'],
      },
      required: ['bizType', 'fieldKey', 'label', 'fieldType'],
      // Comparing with the old row lets a field keep its own key when it is edited. The search is
      // narrowed by business type, so two types may each have a field with the same key.
      check({ bizType, fieldKey }, old) {
        if (listed(bizType).some((field) => field !== old && field.fieldKey === fieldKey)) {
          throw new Refusal('字段标识已存在', 'The key already exists')
        }
      },
    })

    // Material 12 is stored under "wms_material:12". Reads and writes must build the key here, or
    // saved values would not be found again.
    const keyOf = ({ bizType, bizId }: Call['query']) => `${bizType}:${bizId}`
    // The check is awaited before the lookup, so a refused caller learns nothing about the values.
    // A record with nothing saved yields an empty object.
    async function valuesOf(call: Call<unknown>, bizId = call.query.bizId): Promise<CustomFieldValues> {
      const record = { bizType: call.query.bizType, bizId }
      await expectRecord(call, record)
      return db(values).get(keyOf(record)) ?? {}
    }
    get('/system/custom-field/values', (call) => valuesOf(call))
    // The business type comes from the query and holds for the whole batch, while the body lists
    // the ids. The checks run together, and one that fails rejects the entire request. The answer
    // is keyed by id.
    post<Record<string, CustomFieldValues>, (number | string)[]>(
      '/system/custom-field/values/batch',
      async (call) =>
        Object.fromEntries(
          await Promise.all(call.body.map(async (id) => [id, await valuesOf(call, String(id))] as const)),
        ),
    )
    put<void, CustomFieldValues>('/system/custom-field/values', async (call) => {
      // The key must be looked up before the values are stored, as its presence decides which
      // access is asked for: reading for the first save, writing for later ones.
      const key = keyOf(call.query)
      // Those of a new record come from whoever has added it.
      await expectRecord(call, call.query, db(values).has(key) ? 'write' : 'read')
      // Replaces the whole set of values; a field left out of the body is dropped, not merged.
      db(values).set(key, call.body)
    })
  },
})
