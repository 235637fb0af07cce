// Everything the company buys, makes and sells, and the table it is kept in; `materials.ts` serves it. Other seeds find
// a material by its code.
import type {
  MaterialRow,
  MaterialUnit,
  VariantAttribute,
  VariantValue,
} from '../../../src/api/wms/material.ts'
import { now } from '../../clock.ts'
import { isFound } from '../../search.ts'
import { defineState, defineTable, Table, type Database, type NewRow } from '../../state.ts'
import { locations, warehouseIds } from './places.ts'

/**
 * `valueIds` is what `addVariants` compares to see whether a combination already exists. It stays
 * empty for materials that are not variants.
 */
export type StoredMaterial = MaterialRow & {
  units: MaterialUnit[]
  /** Where it is usually bought; null for what the company makes. */
  supplierId: number | null
  /** The attribute values of a variant. */
  valueIds: number[]
}

/**
 * A compact seed entry that `membersOf` unfolds into one material for each of its specs.
 */
interface Family {
  category: 'RAW' | 'SEMI' | 'PACKING' | 'FINISHED' | 'LOW_VALUE' | 'OTHER'
  /** The codes are the stem and a number, unless there is only one. */
  stem: string
  name: string
  unit: string
  /**
   * The cost of the first spec; each later one adds 8% of this figure.
   */
  cost: number
  specs: string[]
  supplierId?: number
  /** A larger pack and how many base units it holds. */
  pack?: [unit: string, ratio: number]
  /**
   * Batch tracking also switches the costing to FIFO. Serial tracking and none keep the weighted
   * average.
   */
  tracking?: 'batch' | 'serial'
  inspected?: boolean
}

/**
 * The specs are one text, split at a comma followed by a space, so a single spec may contain
 * spaces but not that pair.
 */
type FamilyRow = [stem: string, name: string, unit: string, cost: number, specs: string]

/**
 * Works in two steps: the first call fixes the category and what a group shares, the second adds
 * one row and its exceptions. Later settings win, so the LCD row replaces the group's supplier 1
 * with 7 and its pack of 1000 with 40.
 */
const family =
  (category: Family['category'], common: Partial<Family> = {}) =>
  ([stem, name, unit, cost, specs]: FamilyRow, own: Partial<Family> = {}): Family => ({
    category,
    stem,
    name,
    unit,
    cost,
    specs: specs.split(', '),
    ...common,
    ...own,
  })

/** "M2 M3" and "×6 ×8" make M2×6, M2×8, M3×6 and M3×8. */
const cross = (first: string, second: string, glue = ' '): string =>
  first
    .split(' ')
    .flatMap((a) => second.split(' ').map((b) => a + glue + b))
    .join(', ')

/**
 * Sets no pack for the group. A row that adds none, such as IND, gets no larger unit, and its
 * reorder quantity is not rounded.
 */
const electronic = family('RAW', { supplierId: 1 })
const chip = family('RAW', { supplierId: 1, pack: ['盘', 1000], tracking: 'batch', inspected: true })
const metal = family('RAW', { supplierId: 2, pack: ['包', 1000] })
const plastic = family('RAW', { supplierId: 3, pack: ['箱', 200], inspected: true })
const cable = family('RAW', { supplierId: 4, pack: ['盒', 200] })
const packing = family('PACKING', { supplierId: 5, pack: ['捆', 50] })

/**
 * The position of a spec decides its code: the resistors run through all six values of 0402 first,
 * so 0603 100Ω is RES-007. A spec inserted in the middle would renumber those after it and break
 * seeds that look materials up by code; new ones belong at the end.
 */
const purchased: Family[] = [
  electronic(['RES', '贴片电阻', '个', 0.006, cross('0402 0603 0805', '100Ω 1kΩ 4.7kΩ 10kΩ 47kΩ 100kΩ')], {
    pack: ['盘', 5000],
  }),
  electronic(['CAP', '贴片电容', '个', 0.015, cross('0402 0603 0805', '22pF 10nF 100nF 1μF 10μF')], {
    pack: ['盘', 4000],
  }),
  electronic(['ECA', '铝电解电容', '个', 0.12, cross('16V 25V 50V', '47μF 100μF 470μF')], {
    pack: ['袋', 500],
  }),
  electronic(['IND', '功率电感', '个', 0.28, '4.7μH 3A, 10μH 2A, 22μH 1.5A, 47μH 1A']),
  electronic(['DIO', '二极管', '个', 0.05, '肖特基 1A 40V, 肖特基 3A 40V, 开关 0.15A 75V, 瞬态抑制 24V']),
  electronic(['LED', '贴片发光二极管', '个', 0.04, '0603 红, 0603 绿, 0603 蓝, 0603 白']),
  electronic(['XTL', '晶振', '个', 0.6, '8MHz, 12MHz, 25MHz, 32.768kHz']),
  electronic(['FUS', '保险丝', '个', 0.22, '1A 250V, 2A 250V, 5A 250V, 10A 250V']),
  electronic(['BTN', '轻触开关', '个', 0.09, '6×6×5, 6×6×9, 3×6 侧按']),
  electronic(['BAT', '纽扣电池', '个', 0.85, 'CR2032, CR1220'], { pack: ['盒', 100], tracking: 'batch' }),
  electronic(['HDR', '排针', '个', 0.15, '2×5P, 2×10P, 1×4P, 1×8P']),
  electronic(['RLY', '继电器', '个', 2.1, '5V 10A, 12V 10A, 24V 16A, 磁保持 12V 30A'], { pack: ['盒', 50] }),
  electronic(['SOL', '焊锡膏', '瓶', 145, '无铅 500g, 中温 500g'], { tracking: 'batch' }),
  chip(['MCU', '微控制器', '个', 6.8, '32 位 64KB LQFP48, 32 位 256KB LQFP64, 32 位 512KB LQFP100']),
  chip(['PWR', '电源芯片', '个', 1.1, '3.3V 1A, 5V 2A, 隔离 12V 1A']),
  chip(['COM', '通讯芯片', '个', 2.4, '隔离 RS-485, CAN, 以太网 100M']),
  chip(['RFM', '无线模块', '个', 11.5, '蓝牙 5.2, Wi-Fi 2.4G, LoRa 470M, 4G 全网通']),
  chip(['SNS', '传感元件', '个', 4.2, '温湿度 ±2%, 红外人体, 二氧化碳, 颗粒物激光']),
  chip(['LCD', '液晶屏', '片', 14, '2.4 寸 段码, 3.5 寸 彩色, 4.3 寸 触摸, 7 寸 触摸'], {
    supplierId: 7,
    pack: ['箱', 40],
  }),
  electronic(['MOT', '同步电机', '台', 18.5, '220V 2.5N·m, 24V 2.5N·m, 24V 5N·m, 24V 10N·m'], {
    supplierId: 6,
    pack: ['箱', 20],
    inspected: true,
  }),
  metal(['SCR', '十字盘头螺丝', '个', 0.02, cross('M2 M3 M4', '6 8 12 16', '×')]),
  metal(['NUT', '六角螺母', '个', 0.015, 'M2, M3, M4, M5']),
  metal(['STD', '铜柱', '个', 0.12, 'M3×6, M3×10, M3×15']),
  metal(['BRK', '安装支架', '个', 1.8, '86 底盒, 35mm 导轨, DN20 阀体, DN25 阀体'], { pack: ['箱', 100] }),
  plastic(['HSG', '塑料外壳', '套', 4.6, '86 面板 白, 86 面板 灰, 导轨 4P, 导轨 8P, 吸顶圆形, 壁挂方形']),
  plastic(['SEA', '硅胶密封圈', '个', 0.18, 'Φ20, Φ25, Φ32, Φ50'], { pack: ['袋', 500] }),
  cable(['TRM', '接线端子', '个', 0.45, cross('3.81mm 5.08mm', '2位 3位 4位 6位 8位')]),
  cable(['CBL', '护套线', '米', 1.35, cross('RVV RVSP', '2×0.5 2×1.0 3×1.0 4×0.5')], { pack: ['卷', 100] }),
  packing(['CTN', '瓦楞外箱', '个', 3.2, '400×300×250, 500×400×300, 600×400×400, 800×600×500']),
  packing(['FOM', '珍珠棉内衬', '片', 0.65, '单格, 四格, 十格']),
  packing(['BAG', '防静电袋', '个', 0.12, '100×150, 150×200, 250×300'], { pack: ['包', 500] }),
  packing(['TAP', '封箱胶带', '卷', 3.5, '48mm×100m, 60mm×100m'], { pack: ['箱', 72] }),
  packing(['LBL', '不干胶标签', '卷', 12, '60×40 1000 张, 100×80 500 张'], { pack: ['箱', 20] }),
  family('LOW_VALUE')(['ESD', '防静电用品', '件', 8, '手环, 指套, 工作服 L, 工作服 XL']),
  family('OTHER')(['AUX', '辅助材料', '瓶', 22, '洗板水 1L, 三防漆 1L, 导热硅脂 100g'], {
    tracking: 'batch',
  }),
]

/**
 * Each product has a single spec, so its model is used as the code unchanged. A spec with a comma
 * and a space in it would be split in two and turn the code into numbered ones. The cost also sets
 * the cost of the product's board and housing.
 */
const products: [model: string, name: string, spec: string, cost: number, tracking?: Family['tracking']][] = [
  ['THA-100', '电子式温控器', '二管制 220V', 42],
  ['THA-110', '电子式温控器', '四管制 220V', 48],
  ['THB-200', '智能温控器', '彩屏 Wi-Fi', 96, 'serial'],
  ['THB-210', '智能温控器', '彩屏 RS-485', 92, 'serial'],
  ['VAC-020', '电动球阀执行器', 'DN20 220V', 58],
  ['VAC-025', '电动球阀执行器', 'DN25 220V', 66],
  ['VAC-050', '比例调节执行器', 'DN50 24V', 135, 'serial'],
  ['SEN-T01', '温湿度变送器', '壁挂 RS-485', 45, 'batch'],
  ['SEN-C02', '二氧化碳变送器', '壁挂 RS-485', 118, 'batch'],
  ['SEN-P03', '颗粒物变送器', '吸顶 RS-485', 126, 'batch'],
  ['SEN-H04', '人体存在传感器', '吸顶 24V', 63, 'batch'],
  ['SEN-W05', '漏水检测器', '线式 5 米', 38, 'batch'],
  ['MTR-110', '单相电能表', '导轨 60A', 55, 'serial'],
  ['MTR-310', '三相电能表', '导轨 100A', 128, 'serial'],
  ['RLM-404', '继电器输出模块', '4 路 16A', 74],
  ['RLM-808', '继电器输出模块', '8 路 16A', 118],
  ['DIM-402', '调光模块', '4 路 0-10V', 96],
  ['GTW-300', '边缘网关', '4G + RS-485', 260, 'serial'],
  ['GTW-500', '楼宇物联网关', '双网口 LoRa', 420, 'serial'],
  ['DDC-016', '楼宇自控控制器', '16 点 BACnet', 380, 'serial'],
  ['DDC-032', '楼宇自控控制器', '32 点 BACnet', 560, 'serial'],
  ['HMI-070', '触控面板', '7 寸 PoE', 410, 'serial'],
]

/** A product and what is made or printed for it alone: PCBA-THA-100 is its main board. */
const productFamilies = (): Family[] => {
  // Runs one builder over all products, so every product gets its own board, housing, box, manual
  // and finished item.
  const own = (build: (product: (typeof products)[number]) => Family) => products.map(build)
  // Boards cost 45% and housings 20% of the product: THA-100 at 42 gives 18.9 and 8.4. Finished
  // goods costing over 100 are packed in tens, the others in twenties.
  return [
    ...own(([model, , , cost]) =>
      family('SEMI')([`PCBA-${model}`, '主板组件', '块', cost * 0.45, model], { tracking: 'batch' }),
    ),
    ...own(([model, , , cost]) => family('SEMI')([`ASM-${model}`, '壳体组件', '套', cost * 0.2, model])),
    ...own(([model]) => packing([`BOX-${model}`, '彩盒', '个', 1.4, model])),
    ...own(([model]) => packing([`MAN-${model}`, '使用说明书', '本', 0.6, model])),
    ...own(([model, name, spec, cost, tracking]) =>
      family('FINISHED', { tracking, pack: ['箱', cost > 100 ? 10 : 20] })([model, name, '台', cost, spec]),
    ),
  ]
}

/** Sold in several colours and sizes; the numbers are the attributes that tell the variants apart. */
const styles: [style: Family, attributeIds: number[]][] = [
  [family('FINISHED')(['SWP', '智能开关面板', '个', 32, '86 型']), [1, 2]],
  [family('FINISHED')(['SKP', '智能插座面板', '个', 28, '86 型']), [1]],
]

export const attributes = defineTable<VariantAttribute>(() =>
  ['颜色 白=WH 灰=GY 金=GD', '开关位数 单开=1G 双开=2G 三开=3G', '供电 220V=AC 24V=DC'].map((text, index) => {
    // The first word is the attribute's name and the rest are its values with their codes. "颜色
    // 白=WH 灰=GY 金=GD" is the first attribute, so its values get the ids 100, 101 and 102; the
    // second starts at 200. The ids stay distinct as long as an attribute has at most 100 values.
    const [name = '', ...values] = text.split(' ')
    return {
      name,
      sort: index + 1,
      status: 1,
      remark: '',
      values: values.map((pair, position) => {
        const [value = '', code = ''] = pair.split('=')
        return { id: (index + 1) * 100 + position, value, code }
      }),
    }
  }),
)

/**
 * Builds the table in a fixed order: plain materials and styles first, then the variants of each
 * style, then shelves and barcodes for all rows. Variants have to exist before the last step, or
 * they would have no place and no barcode.
 */
export const materials = defineState((db) => {
  const seeds = [...purchased, ...productFamilies(), ...styles.map(([style]) => style)].flatMap(membersOf)
  const table = new Table<StoredMaterial>(seeds)
  // The colours and switch counts of SWP make 3 × 3 = 9 variants; SKP varies in colour alone and
  // gets 3.
  for (const [{ stem }, attributeIds] of styles) {
    const style = table.rows.find(({ code }) => code === stem)!
    addVariants(
      table,
      style,
      attributeIds.map((id) => db(attributes).get(id).values),
    )
  }
  for (const material of table.rows) {
    const [warehouseId, zones] = homes[material.category as Family['category']]
    // `zones` is a string of letters, and a location belongs if its code starts with one of them:
    // "AB" takes zones A and B.
    const shelves = db(locations).rows.filter(
      (location) => location.warehouseId === warehouseId && zones.includes(location.code[0]!),
    )
    material.defaultWarehouseId = warehouseId
    // The remainder spreads materials over the shelves: with 8 shelves, material 10 goes to index
    // 2. Each category needs at least one matching location, since an empty list would make this
    // line throw.
    material.defaultLocationId = shelves[material.id % shelves.length]!.id
    if (material.category === 'FINISHED') material.barcode = ean13(material.id)
    // Packs are numbered from 50,000 upwards to keep them apart from the pieces. This holds while
    // material ids stay below 50,000, which also keeps the number within the five digits that
    // `ean13` pads to.
    for (const unit of material.units) unit.barcode = ean13(50_000 + material.id)
  }
  return table
})

/** Where the material usually lies, if that is in this warehouse. */
export function usualShelf(db: Database, materialId: number, warehouseId: number): number | null {
  // Gives null when the shelf is in another warehouse or is not in use, so callers must be ready
  // for a material without a shelf.
  const shelf = db(locations).find(db(materials).get(materialId).defaultLocationId)
  return shelf?.warehouseId === warehouseId && shelf.status === 1 ? shelf.id : null
}

export const matches = ({ code, name, spec, barcode }: StoredMaterial, keyword?: string): boolean =>
  isFound(keyword, code, name, spec, barcode)

/** Makes a variant for every combination of one value per attribute that the style lacks, and answers how many. */
export function addVariants(
  table: Table<StoredMaterial>,
  style: StoredMaterial,
  choices: VariantValue[][],
): number {
  // Sorting makes the order of attributes irrelevant: 200 with 101 and 101 with 200 both become
  // "101,200".
  const keyOf = (ids: number[]) => ids.toSorted((a, b) => a - b).join()
  const siblings = table.rows.filter(({ templateId }) => templateId === style.id)
  const known = new Set(siblings.map(({ valueIds }) => keyOf(valueIds)))
  // Starts from one empty combination and extends it by each attribute in turn, so 3 colours and 3
  // switch counts give 9. An attribute without values leaves no combination at all.
  const missing = choices
    .reduce<VariantValue[][]>(
      (made, values) => made.flatMap((all) => values.map((one) => [...all, one])),
      [[]],
    )
    .filter((values) => !known.has(keyOf(values.map(({ id }) => id))))
  // Existing variants are left untouched, so a second run with the same choices adds nothing and
  // returns 0. The style is marked as a template even then.
  for (const values of missing) table.insert(variantOf(style, values))
  style.isTemplate = 1
  return missing.length
}

function variantOf(style: StoredMaterial, values: VariantValue[]): NewRow<StoredMaterial> {
  // The id becomes the variant's `templateId`, and the creation time is dropped in favour of a new
  // one. Prices, costing and stock limits are inherited from the style as they are at this moment.
  // For SWP with 白 and 单开 the code is SWP-WH-1G and the spec "86 型 白 / 单开"; a value without a code
  // puts its own text into the code.
  const { id: templateId, createTime: _time, ...inherited } = style
  const variantText = values.map(({ value }) => value).join(' / ')
  return {
    ...inherited,
    createTime: now(),
    code: [style.code, ...values.map(({ code, value }) => code || value)].join('-'),
    barcode: null,
    spec: [style.spec, variantText].filter(Boolean).join(' '),
    isTemplate: 0,
    templateId,
    variantText,
    units: [],
    valueIds: values.map(({ id }) => id),
  }
}

/** The warehouse and the zones where a category is kept. */
const homes: Record<Family['category'], [warehouseId: number, zones: string]> = {
  RAW: [warehouseIds.raw, 'AB'],
  PACKING: [warehouseIds.raw, 'C'],
  OTHER: [warehouseIds.raw, 'B'],
  LOW_VALUE: [warehouseIds.raw, 'B'],
  SEMI: [warehouseIds.workshop, 'L'],
  FINISHED: [warehouseIds.finished, 'AB'],
}

/** What a material has when nobody says otherwise. */
export const blankMaterial = () => ({
  spec: '',
  unit: '',
  category: null,
  brand: null,
  retailPrice: null,
  wholesalePrice1: null,
  wholesalePrice2: null,
  wholesalePrice3: null,
  wholesalePrice4: null,
  wholesalePrice5: null,
  wholesalePrice6: null,
  wholesalePrice7: null,
  wholesalePrice8: null,
  batchEnabled: 0,
  serialEnabled: 0,
  iqcRequired: 0,
  safetyStock: null,
  reorderPoint: null,
  reorderQty: null,
  barcode: null,
  defaultWarehouseId: null,
  defaultLocationId: null,
  refCost: null,
  costMethod: 'WEIGHTED' as const,
  remark: '',
  status: 1,
  isTemplate: 0,
  templateId: null,
  variantText: null,
  units: [],
  supplierId: null,
  valueIds: [],
})

/**
 * `more` holds what needs converting before it is stored, such as cost and supplier. Whatever the
 * family does not mention comes from `blankMaterial`, which is spread first so that the fields
 * after it win.
 */
function membersOf({ category, stem, name, unit, specs, pack, tracking, ...more }: Family) {
  return specs.map((spec, index): NewRow<StoredMaterial> => {
    // Rounds to three significant digits, which suits both tiny and large prices. The relay at 2.1
    // gives 2.1, 2.27, 2.44 and 2.6.
    const cost = Number((more.cost * (1 + index * 0.08)).toPrecision(3))
    // Cheap parts are stocked deep, dear ones thinly. Packing tape at 3.5 gets a safety stock of
    // 500 and a reorder point of 750. Twice the stock is 1000, which is rounded up to 14 whole
    // packs of 72, so 1008 are reordered.
    const safetyStock = cost < 1 ? 5000 : cost < 20 ? 500 : 40
    return {
      ...blankMaterial(),
      code: specs.length > 1 ? `${stem}-${String(index + 1).padStart(3, '0')}` : stem,
      name,
      spec,
      unit,
      category,
      ...(category === 'FINISHED' && { brand: 'OWN', ...salesPrices(cost * 2.4) }),
      batchEnabled: tracking === 'batch' ? 1 : 0,
      serialEnabled: tracking === 'serial' ? 1 : 0,
      iqcRequired: more.inspected ? 1 : 0,
      safetyStock,
      reorderPoint: safetyStock * 1.5,
      reorderQty: pack ? Math.ceil((safetyStock * 2) / pack[1]) * pack[1] : safetyStock * 2,
      refCost: cost,
      costMethod: tracking === 'batch' ? 'FIFO' : 'WEIGHTED',
      units: pack ? [{ unit: pack[0], ratio: pack[1], barcode: null }] : [],
      supplierId: more.supplierId ?? null,
    }
  })
}

/**
 * Each level is taken from the unrounded retail price. A product costing 42 has a retail price of
 * 100.8, which gives 101, 86, 79 and 71. The remaining wholesale levels stay null.
 */
const salesPrices = (retail: number) => ({
  retailPrice: Math.round(retail),
  wholesalePrice1: Math.round(retail * 0.85),
  wholesalePrice2: Math.round(retail * 0.78),
  wholesalePrice3: Math.round(retail * 0.7),
})

/** A barcode whose check digit is right, so that real scanners take it. */
function ean13(number: number): string {
  // Seven fixed digits and five padded ones make the twelve that the check digit is computed from.
  // A number above 99,999 would make the code too long.
  const digits = `6971880${String(number).padStart(5, '0')}`
  // Digits weigh 1 and 3 in turn, starting with 1. For number 1 the sum is 78, so the check digit
  // is 2.
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0)
  // The outer remainder turns 10 into 0 when the sum is already a multiple of ten.
  return digits + ((10 - (sum % 10)) % 10)
}

/**
 * Code and name get a prefix so that the result can be spread into another record without clashing
 * with that record's own `code` or `name`.
 */
export function namesOfMaterial(db: Database, materialId: number) {
  const { code, name, spec, unit } = db(materials).get(materialId)
  return { materialCode: code, materialName: name, spec, unit }
}
