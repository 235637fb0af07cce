/*
 * Turns a text into the data of a sales or purchase order. Both kinds go through orderIn, which
 * gets the partner's labels and records from them, reads the head from labelled values and the
 * lines from a table, or from prose if there is no table. lineOf then ties a line to a material
 * and converts its quantity and price. Names are looked up by onlyMatch, which gives nothing when
 * several records fit, so an ambiguous name ends in a warning and not in a guess.
 */
import type { Database } from '../../state.ts'
import { currencies } from '../fin/currency.ts'
import { customers, suppliers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { dateIn, labelledValues, numberIn, tableRows, type Texts } from './documentText.ts'
import type { ExtractTarget, Reading } from './extractTarget.ts'

const HEAD = {
  orderDate: '订单日期|下单日期|日期|order date|date',
  deliveryDate: '交货日期|交期|delivery date',
  warehouse: '仓库|收货仓库|发货仓库|warehouse',
  currency: '币种|币别|currency',
  remark: '备注|remark|note',
}

const LINE = {
  materialCode: '物料编码|编码|料号|code|material code',
  materialName: '物料名称|名称|品名|物料|name|material|material name',
  spec: '规格|规格型号|型号|spec|model',
  qty: '数量|qty|quantity',
  unit: '单位|unit',
  price: '单价|含税单价|price|unit price',
  taxRate: '税率|tax rate',
  deliveryDate: HEAD.deliveryDate,
  remark: HEAD.remark,
}

export const salesOrderTarget: ExtractTarget = {
  key: 'scm.sales-order',
  label: ['销售订单', 'Sales Order'],
  form: 'sales-order',
  route: '/scm/sales',
  perm: 'scm:sales:add',
  signs: /销售|客户|订单|数量|单价|交货|sales|customer|order|quantity|qty|price|delivery/gi,
  read: (reading) => orderIn(reading, '客户|买方|需方|customer|buyer', reading.db(customers).rows),
}

export const purchaseOrderTarget: ExtractTarget = {
  key: 'scm.purchase-order',
  label: ['采购订单', 'Purchase Order'],
  form: 'purchase-order',
  route: '/scm/purchase',
  perm: 'scm:purchase:add',
  signs: /采购|供应商|订单|数量|单价|交货|purchase|supplier|order|quantity|qty|price|delivery/gi,
  read: (reading) => orderIn(reading, '供应商|卖方|供方|supplier|seller|vendor', reading.db(suppliers).rows),
}

interface Named {
  code: string
  name: string
  status: number
}

function orderIn(reading: Reading, partnerLabels: string, partners: readonly (Named & { id: number })[]) {
  const { db, text, warn } = reading
  const head = labelledValues(text, { ...HEAD, partnerName: partnerLabels })
  // Prose has no label for the partner, so the first one whose name occurs anywhere in the text is
  // taken. It still has to pass onlyMatch below, which leaves out records that aren't in use.
  head.partnerName ??= partners.find(({ name }) => text.includes(name))?.name
  const table = tableRows(text, LINE)
  const rows = table.length ? table : linesInProse(db, text)

  // Hands the value back unchanged and warns only if something was written that led to no value; a
  // field that isn't mentioned stays silent.
  function checked<T>(field: string, written: string | undefined, value: T): T {
    if (written && !value)
      warn(field, `无法确定「${written}」，请选择`, `"${written}" is unclear; choose it yourself`)
    return value
  }

  const partner = checked('partnerId', head.partnerName, onlyMatch(partners, head.partnerName))
  // checked says nothing about a partner that isn't written, so that case gets its own warning.
  if (!head.partnerName) warn('partnerId', '没有读到往来单位，请选择', 'No partner was found; choose one')
  if (!rows.length) warn('items', '没有读到明细', 'No lines were found')
  return {
    extracted: { ...head, items: rows },
    data: {
      partnerId: partner?.id,
      partnerName: partner ? `${partner.code} ${partner.name}` : head.partnerName,
      orderDate: checked('orderDate', head.orderDate, dateIn(head.orderDate)),
      deliveryDate: checked('deliveryDate', head.deliveryDate, dateIn(head.deliveryDate)),
      warehouseId: checked('warehouseId', head.warehouse, onlyMatch(db(warehouses).rows, head.warehouse)?.id),
      currency: checked('currency', head.currency, onlyMatch(db(currencies).rows, head.currency)?.code),
      remark: head.remark,
      items: rows.map((row, index) => lineOf(reading, row, index)),
    },
  }
}

function lineOf({ db, warn }: Reading, row: Texts, index: number) {
  const doubt = (field: string, zh: string, en: string) =>
    warn(`items[${index}].${field}`, `第 ${index + 1} 行：${zh}`, `Line ${index + 1}: ${en}`)
  const written = [row.materialCode, row.materialName, row.spec].filter(Boolean).join(' ')
  const goods = db(materials).rows.filter(({ isTemplate }) => isTemplate !== 1)
  // The code is tried first. Only if it settles nothing does the name count, among materials with
  // the same spec if the row gives one. A missing code matches nothing, so the name takes over.
  const material =
    onlyMatch(goods, row.materialCode) ??
    onlyMatch(
      goods.filter(({ spec }) => !row.spec || spec === row.spec),
      row.materialName,
    )
  if (!material) doubt('materialId', `无法确定物料「${written}」`, `no single material matches "${written}"`)

  const pack = material?.units.find(({ unit }) => unit === row.unit)
  // Only a unit from the material's list has a ratio; its own unit, no unit or an unknown one
  // leaves the numbers as written. With 2 boxes of 10 at 30 each, the quantity becomes 20 and the
  // price 3.
  const ratio = pack?.ratio ?? 1
  // The default of 0 sends a missing quantity down the same path as zero or a negative one: a
  // warning, and undefined in the data.
  const [qty = 0, price] = [numberIn(row.qty), numberIn(row.price)]
  if (qty <= 0) doubt('qty', '没有读到数量', 'no quantity was found')
  else if (material && row.unit && row.unit !== material.unit && !pack) {
    doubt('qty', `该物料没有单位「${row.unit}」`, `the material has no unit "${row.unit}"`)
  }
  return {
    materialId: material?.id,
    materialCode: material?.code,
    materialName: material?.name,
    qty: qty > 0 ? qty * ratio : undefined,
    price: price && price / ratio,
    unitName: pack?.unit,
    unitRatio: pack?.ratio,
    taxRate: numberIn(row.taxRate),
    deliveryDate: dateIn(row.deliveryDate),
    remark: row.remark,
    aiText: material ? undefined : written,
  }
}

/** Lines such as "RES-001 2 盘, 单价 30": a material's code, then the quantity with its unit, then the price. */
function linesInProse(db: Database, text: string): Texts[] {
  const codes = new Set(db(materials).rows.map(({ code }) => code))
  return text.split(/[\n;；]/).flatMap((line) => {
    // \w covers no Chinese characters, so a code is found even with Chinese text right up against
    // it. It must match in case.
    const materialCode = line.match(/[\w.-]+/g)?.find((word) => codes.has(word))
    if (!materialCode) return []
    // The search starts behind the code, or the digits in "RES-001" would be read as the quantity.
    const rest = line.slice(line.indexOf(materialCode) + materialCode.length)
    // In "2 盘, 单价 30" this finds 2, 盘 and 30. The lookahead keeps the 单 of 单价 from passing for a
    // unit: "2 单价 30" gives 2 and 30 without one. A line with no number leaves all three
    // undefined.
    const [, qty, unit, price] = /(\d[\d.]*)\s*(\p{Script=Han}(?!价))?(?:\D+(\d[\d.]*))?/u.exec(rest) ?? []
    return { materialCode, qty, unit, price }
  })
}

/** The record in use that has this code or name, or else the only one whose name holds the text. */
function onlyMatch<T extends Named>(records: readonly T[], written = ''): T | undefined {
  const text = written.toLowerCase()
  // Empty text has to be ruled out here, since every name includes it.
  const inUse = text ? records.filter(({ status }) => status === 1) : []
  const exact = inUse.filter(({ code, name }) =>
    [code, name, `${code} ${name}`].some((each) => each.toLowerCase() === text),
  )
  // An exact hit goes before partial ones, so "pipe" finds Pipe even if there is a Pipe Clamp too.
  // Two exact hits are as undecided as two partial ones.
  const found = exact.length ? exact : inUse.filter(({ name }) => name.toLowerCase().includes(text))
  return found.length === 1 ? found[0] : undefined
}
