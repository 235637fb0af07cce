/*
 * Keeps the list of materials: the usual record routes, a picker, barcode lookup, import and the
 * packing units of each material. Most of it works on the `materials` table directly, with `shown`
 * and `option` deciding how much of a row leaves the server. The stock table limits changes: once
 * a material has a row there, its tracking and unit are fixed and it cannot be deleted. Supplier
 * prices limit the units in a similar way.
 */
import type {
  MaterialBarcodeHit,
  MaterialOption,
  MaterialRow,
  MaterialUnit,
} from '../../../src/api/wms/material.ts'
import type { ImportResult, ImportRow } from '../../../src/utils/importRows.ts'
import { Refusal } from '../../answers.ts'
import { stock } from '../../books/stockTables.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { supplierPrices } from '../scm/prices.ts'
import { blankMaterial, matches, materials, type StoredMaterial } from './catalogue.ts'
import { masterDataGroup } from './menuGroups.ts'

const labels = {
  code: ['物料编码', 'Material code'],
  name: ['物料名称', 'Material name'],
  spec: ['规格型号', 'Specification'],
  unit: ['计量单位', 'Unit'],
  barcode: ['条码', 'Barcode'],
  safetyStock: ['安全库存', 'Safety stock'],
  refCost: ['参考成本价', 'Reference cost'],
} as const

/** The goods that are sold come first, then what is bought, and at the end what only the workshop handles. */
const OPTION_RANKS: Record<string, number> = { FINISHED: 1, SEMI: 3 }

/**
 * Takes out three stored fields that are not part of the row type; whatever else is stored goes to
 * the client.
 */
const shown = ({
  units: _units,
  valueIds: _values,
  supplierId: _supplier,
  ...row
}: StoredMaterial): MaterialRow => row

/**
 * Names each field instead of copying the row, so a field added to the stored material stays out
 * of the pickers until it is listed here.
 */
const option = (row: StoredMaterial): MaterialOption => ({
  id: row.id,
  code: row.code,
  name: row.name,
  spec: row.spec,
  unit: row.unit,
  barcode: row.barcode,
  batchEnabled: row.batchEnabled,
  serialEnabled: row.serialEnabled,
  defaultWarehouseId: row.defaultWarehouseId,
  defaultLocationId: row.defaultLocationId,
  status: row.status,
})

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      masterDataGroup({
        id: 4902,
        name: ['物料管理', 'Materials'],
        path: 'material',
        component: 'wms/material/index',
        icon: 'BarcodeOutlined',
        perms: 'wms:material:list',
        roles: ['warehouse', 'purchaser', 'planner'],
        buttons: {
          'wms:material:add': ['新增物料', 'Add materials'],
          'wms:material:edit': ['修改物料', 'Edit materials'],
          'wms:material:remove': ['删除物料', 'Delete materials'],
          'wms:material:priceLevel': ['设置价格列', 'Name the price columns'],
          'mes:material:edit': ['设置计划属性', 'Set how it is planned'],
        },
        buttonRoles: { 'mes:material:edit': ['planner'] },
      }),
    ],
  },

  records: { wms_material: ['/wms/material', 'wms:material:edit'] },
  routes({ db, get, post, put, resource }) {
    const table = db(materials)

    resource('/wms/material', materials, {
      perms: 'wms:material',
      readers: ['wms:assembly:add'],
      labels,
      required: ['code', 'name'],
      unique: ['code', 'barcode'],
      search: ['code', 'name', 'barcode'],
      log: 'wms_material',
      show: shown,
      check(values, old) {
        // For a new material the defaults fill the gaps and the given values win. The object is
        // changed in place, because nothing is returned from this check.
        if (!old) Object.assign(values, { ...blankMaterial(), ...values })
        const tracking = ['batchEnabled', 'serialEnabled'] as const
        // A new material has no stock to protect. For an old one any stock row counts, even with
        // quantity 0, as it shows that goods once moved.
        if (!old || !db(stock).rows.some(({ materialId }) => materialId === old.id)) return
        // Compares only fields that were sent, so a partial update that leaves tracking out
        // passes.
        if (tracking.some((key) => key in values && values[key] !== old[key])) {
          throw new Refusal(
            '已发生库存业务的物料不能修改追踪方式',
            'The tracking of a material with stock movements cannot be changed',
          )
        }
        // A material that never had a unit may still be given one after its first movement; only
        // replacing an existing unit is refused.
        if (old.unit && 'unit' in values && values.unit !== old.unit) {
          throw new Refusal(
            '已发生库存业务的物料不能修改计量单位',
            'The unit of a material with stock movements cannot be changed',
          )
        }
      },
      removing({ id, name, isTemplate }) {
        if (isTemplate && table.rows.some(({ templateId }) => templateId === id)) {
          throw new Refusal(`款式「${name}」还有 SKU，不能删除`, `The style "${name}" still has SKUs`)
        }
        // Asked before the broader check below, so that goods still on the shelf get the more
        // telling message. Rows at 0 pass here and are caught there.
        if (db(stock).rows.some(({ materialId, qty }) => materialId === id && qty)) {
          throw new Refusal(`物料「${name}」还有库存，不能删除`, `"${name}" is still in stock`)
        }
        if (db(stock).rows.some(({ materialId }) => materialId === id)) {
          throw new Refusal(`物料「${name}」已有库存流水，不能删除`, `"${name}" has stock movements`)
        }
      },
    })
    get<MaterialOption[]>('/wms/material/options', ({ query }) => {
      // An exact code ranks 0, finished goods 1, semi-finished 3, and everything else, including
      // no category, 2.
      const rank = ({ code, category }: StoredMaterial) =>
        code === query.keyword ? 0 : (OPTION_RANKS[category ?? ''] ?? 2)
      // The higher status comes first, even before an exact code; rank and then code decide among
      // equals. The cut to 50 follows the sorting, so what falls away is the end of the list and
      // not a random part.
      return table.rows
        .filter((row) => !row.isTemplate && matches(row, query.keyword))
        .toSorted((a, b) => b.status - a.status || rank(a) - rank(b) || a.code.localeCompare(b.code))
        .slice(0, 50)
        .map(option)
    })
    get<MaterialBarcodeHit | null>('/wms/material/barcode', ({ query: { code } }) => {
      // What is off can still be counted and picked.
      for (const row of table.rows.filter(({ isTemplate }) => !isTemplate)) {
        // The test for `code` keeps an empty scan from matching a material whose barcode is empty.
        // A hit on the material's own barcode carries no unit.
        if (code && row.barcode === code) return { material: option(row) }
        // A barcode on a pack answers with its unit and ratio too, so one scan can stand for
        // several pieces.
        const pack = row.units.find(({ barcode }) => code && barcode === code)
        if (pack) return { material: option(row), unit: pack.unit, ratio: pack.ratio }
      }
      return null
    })
    post<ImportResult, { rows: ImportRow[] }>(
      '/wms/material/import',
      ({ body: { rows }, say }) => {
        // Starts with the codes already stored and grows with each row read, so a code that
        // appears twice in the import is reported at its second row.
        const codes = new Set(table.rows.map(({ code }) => code))
        const errors = rows.flatMap(({ rowNum, data }) => {
          const code = String(data.code)
          // Accepts 1 to 64 letters, digits, underscores, dots and hyphens; only a well-formed
          // code is then looked up among the known ones.
          const message = !/^[\w.-]{1,64}$/.test(code)
            ? say(`物料编码「${code}」格式不正确`, `The material code "${code}" is not valid`)
            : codes.has(code) && say(`物料编码 ${code} 已存在`, `Material code ${code} already exists`)
          codes.add(code)
          return message ? { rowNum, message } : []
        })
        // One bad row stops the whole import: nothing has been inserted yet, and all errors are
        // returned together.
        if (errors.length) return { imported: 0, errors }
        for (const { data } of rows) {
          const { code, name } = data as Pick<StoredMaterial, 'code' | 'name'>
          // Defaults come first, so that the columns of the import replace them.
          table.insert({ ...blankMaterial(), createTime: now(), ...data, code, name })
        }
        return { imported: rows.length, errors }
      },
      { perm: 'wms:material:add' },
    )

    get<MaterialUnit[]>('/wms/material/:id/units', ({ id }) => table.get(id).units)
    put<void, MaterialUnit[]>(
      '/wms/material/:id/units',
      ({ id, body }) => {
        const material = table.get(id)
        const agreed = db(supplierPrices).rows.filter(({ materialId }) => materialId === id)
        // A supplier price is tied to a unit through the quantity: if a box has ratio 12 and a
        // price starts at `minQty` 12, the box must still be among the units sent.
        const lost = material.units.find(
          ({ unit, ratio }) =>
            agreed.some(({ minQty }) => minQty === ratio) && !body.some((kept) => kept.unit === unit),
        )
        if (lost) {
          throw new Refusal(
            `单位「${lost.unit}」在供货价格中使用，不能删除`,
            `Supplier prices use the unit "${lost.unit}"`,
          )
        }
        // The list is replaced as a whole, so a unit missing from the request is gone.
        material.units = body
      },
      { perm: 'wms:material:edit' },
    )
  },
})
