/*
 * Maintains the attributes whose values tell variants apart, and makes and lists the variants of a
 * style. Materials refer to values by a flat list of value ids without naming the attribute, so
 * value ids have to be unique across attributes; numbered sees to that when attributes are saved.
 * For the same reason refuseUsed runs before an attribute is changed or removed, so that no
 * material is left with an id that leads nowhere.
 */
import type {
  MaterialVariants,
  VariantAttribute,
  VariantAttributePayload,
} from '../../../src/api/wms/material.ts'
import { Refusal } from '../../answers.ts'
import { quantityOf, stock } from '../../books/stockTables.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { addVariants, attributes, materials, matches } from './catalogue.ts'
import { masterDataGroup } from './menuGroups.ts'

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      masterDataGroup({
        id: 4903,
        name: ['规格属性', 'Variant Attributes'],
        path: 'attribute',
        component: 'wms/attribute/index',
        icon: 'TagsOutlined',
        perms: 'wms:attribute:list',
        roles: ['warehouse'],
        buttons: { 'wms:attribute:edit': ['维护规格属性', 'Edit variant attributes'] },
      }),
    ],
  },

  routes({ db, get, post, put, del }) {
    const editing = { perm: 'wms:attribute:edit' }
    get<VariantAttribute[]>('/wms/attribute', () => db(attributes).rows.toSorted((a, b) => a.sort - b.sort))
    post<void, VariantAttributePayload>(
      '/wms/attribute',
      ({ body }) => {
        db(attributes).insert({ ...body, values: numbered(db, body) })
      },
      editing,
    )
    put<void, VariantAttributePayload>(
      '/wms/attribute/:id',
      ({ id, body }) => {
        // A stored value whose id is missing from the body is about to be dropped, so it must be
        // unused. Values that keep their id can be renamed even when materials use them.
        const kept = new Set(body.values.map((value) => value.id))
        const { values } = db(attributes).get(id)
        refuseUsed(
          db,
          values.filter((value) => !kept.has(value.id)),
        )
        db(attributes).update(id, { ...body, values: numbered(db, body) })
      },
      editing,
    )
    del(
      '/wms/attribute/:id',
      ({ id }) => {
        refuseUsed(db, db(attributes).get(id).values)
        db(attributes).remove([id])
      },
      editing,
    )

    get('/wms/material/templates', ({ query }) =>
      db(materials)
        .rows.filter((row) => row.isTemplate && row.status && matches(row, query.keyword))
        .map(({ id, code, name }) => ({ id, code, name })),
    )
    get<MaterialVariants>('/wms/material/:id/variants', ({ id }) => describeVariants(db, id))
    get<Record<number, number>>('/wms/material/:id/variant-stock', ({ id }) =>
      Object.fromEntries(variantsOf(db, id).map((row) => [row.id, quantityOf(db, row.id)])),
    )
    post<number, { valueIds: Record<string, number[]> }>(
      '/wms/material/:id/variants',
      ({ id, body }) => {
        // Turns the ids sent for each attribute into its stored values, in the attribute's own
        // order. Ids that do not belong to the attribute drop out silently.
        const choices = Object.entries(body.valueIds).map(([attributeId, ids]) => {
          const { values } = db(attributes).get(attributeId)
          return values.filter((value) => ids.includes(value.id))
        })
        const material = db(materials).get(id)
        // Only a material that is not yet a style is checked, so more variants can be added to a
        // style later. Any quantity other than zero blocks the change, a negative one too.
        if (!material.isTemplate && db(stock).rows.some(({ materialId, qty }) => materialId === id && qty)) {
          throw new Refusal(
            `物料「${material.name}」还有库存，不能成为款式`,
            `"${material.name}" is still in stock and cannot become a style`,
          )
        }
        return addVariants(db(materials), material, choices)
      },
      { perm: 'wms:material:add' },
    )
  },
})

const variantsOf = (db: Database, styleId: number) =>
  db(materials).rows.filter(({ templateId }) => templateId === styleId)

/**
 * Shows only the attributes and values that the variants really use, on copies of the rows, so the
 * stored attributes keep their full lists. A style without variants gets two empty lists.
 */
function describeVariants(db: Database, styleId: number): MaterialVariants {
  const { id, code, name, unit } = db(materials).get(styleId)
  const variants = variantsOf(db, styleId)
  const used = new Set(variants.flatMap(({ valueIds }) => valueIds))
  const own = db(attributes)
    .rows.map((row) => ({ ...row, values: row.values.filter((value) => used.has(value.id)) }))
    .filter(({ values }) => values.length)
  // Pairs each attribute with the variant's value in it: valueIds [101, 300] become {1: 101, 3:
  // 300} if those values belong to attributes 1 and 3. An attribute in which the variant has no
  // value is left out.
  const valuesOf = (valueIds: number[]) =>
    own.flatMap((attribute) => {
      const value = attribute.values.find(({ id }) => valueIds.includes(id))
      return value ? [[attribute.id, value.id]] : []
    })
  return {
    template: { id, code, name, unit },
    attributes: own,
    variants: variants.map((row) => ({
      id: row.id,
      code: row.code,
      name: row.name,
      spec: row.spec,
      unit: row.unit,
      serialEnabled: row.serialEnabled,
      status: row.status,
      variantText: row.variantText ?? '',
      values: Object.fromEntries(valuesOf(row.valueIds)),
    })),
  }
}

function numbered(db: Database, { values }: VariantAttributePayload): VariantAttribute['values'] {
  // New values are counted on from the highest id in any attribute: after 300 come 301 and 302.
  // The 0 covers the case of no values at all, where Math.max would otherwise give -Infinity.
  let last = Math.max(0, ...db(attributes).rows.flatMap((row) => row.values.map(({ id }) => id)))
  return values.map((value) => ({ ...value, id: value.id ?? ++last }))
}

function refuseUsed(db: Database, values: VariantAttribute['values']): void {
  const used = values.find(({ id }) => db(materials).rows.some(({ valueIds }) => valueIds.includes(id)))
  if (used) throw new Refusal(`属性值「${used.value}」已被 SKU 使用`, `SKUs use the value "${used.value}"`)
}
