// Where goods are kept. Warehouses and locations are served by `warehouses.ts`, what lies in them by `stock.ts`.
import type { Location } from '../../../src/api/wms/location.ts'
import type { Warehouse } from '../../../src/api/wms/warehouse.ts'
import { dealerCustomerId } from '../../people.ts'
import { defineTable } from '../../state.ts'

/**
 * The numbers follow the order of the rows in `warehouses`, which carry no id of their own, so
 * both have to change together.
 */
export const warehouseIds = { raw: 1, finished: 2, workshop: 3, defective: 4, atDealer: 5, ofSupplier: 6 }

/**
 * Code and sort come from the position: the third row becomes WH03 with sort 3. A new warehouse
 * therefore belongs at the end, or the ones after it are renumbered.
 */
export const warehouses = defineTable<Warehouse>(() =>
  (
    [
      ['苏州原料仓', 'RAW', null, '方敏', '苏州市工业园区星湖街 328 号 1 号楼'],
      ['苏州成品仓', 'FINISHED', null, '赵国强', '苏州市工业园区星湖街 328 号 2 号楼'],
      ['车间线边仓', 'NORMAL', null, '邓军', '苏州市工业园区星湖街 328 号 3 号楼'],
      ['不良品仓', 'DEFECT', null, '蔡文', '苏州市工业园区星湖街 328 号 1 号楼东侧'],
      ['华东智控寄售仓', 'CONSIGN_OUT', dealerCustomerId, '戴维新', '上海市闵行区申虹路 1 号'],
      ['恒芯电子寄售仓', 'CONSIGN_IN', 1, '方敏', '苏州市工业园区星湖街 328 号 1 号楼'],
    ] as const
  ).map(([name, type, partnerId, contact, address], index) => ({
    code: `WH0${index + 1}`,
    name,
    type,
    partnerId,
    contact,
    phone: `0512-6288${1001 + index}`,
    address,
    sort: index + 1,
    remark: '',
    status: 1,
  })),
)

/** Racks by warehouse: the zone, its rows and the levels of each row; people pick from the lowest level. */
const racks: [warehouseId: number, zone: string, name: string, rows: number, levels: number][] = [
  [warehouseIds.raw, 'A', '电子料区', 4, 3],
  [warehouseIds.raw, 'B', '结构件区', 3, 3],
  [warehouseIds.raw, 'C', '包材区', 2, 2],
  [warehouseIds.finished, 'A', '整机区', 4, 3],
  [warehouseIds.finished, 'B', '配件区', 2, 2],
  [warehouseIds.workshop, 'L', '装配线', 3, 1],
  [warehouseIds.atDealer, 'A', '寄售区', 1, 2],
  [warehouseIds.ofSupplier, 'S', '代管区', 2, 1],
]

/**
 * Single places outside the racks. Their codes, names and types are written out in full, and the
 * defective warehouse has only these.
 */
const areas: [warehouseId: number, zone: string, code: string, name: string, type: Location['locType']][] = [
  [warehouseIds.raw, '收货区', 'RCV-01', '收货暂存', 'RECEIVE'],
  [warehouseIds.finished, '发货区', 'SHP-01', '发货暂存', 'SHIP'],
  [warehouseIds.defective, '不良品区', 'NG-01', '待退货', 'DEFECT'],
  [warehouseIds.defective, '不良品区', 'NG-02', '待报废', 'DEFECT'],
]

export const locations = defineTable<Omit<Location, 'warehouseName'>>(() => {
  const common = { remark: '', status: 1 }
  // Each rack entry unfolds into rows times levels, so 4 rows of 3 levels make 12 locations.
  const shelves = racks.flatMap(([warehouseId, zone, name, rows, levels]) =>
    Array.from({ length: rows * levels }, (_, index) => {
      // Counts the levels of one row before moving to the next. With 3 levels, index 4 is row 2,
      // level 2, which gives A-02-02 in zone A. The zero in the code is fixed text, so rows and
      // levels should stay below 10 for codes of equal length.
      const [row, level] = [Math.floor(index / levels) + 1, (index % levels) + 1]
      return {
        ...common,
        warehouseId,
        code: `${zone}-0${row}-0${level}`,
        name: `${name} ${row} 排 ${level} 层`,
        zone: `${zone} 区`,
        locType: level === 1 ? ('PICK' as const) : ('STORAGE' as const),
        sort: index + 1,
      }
    }),
  )
  return [
    ...shelves,
    ...areas.map(([warehouseId, zone, code, name, locType]) => {
      // The zone is taken as it stands, whereas racks get a suffix. Sort 0 is below that of any
      // shelf, as those start at 1.
      return { ...common, warehouseId, zone, code, name, locType, sort: 0 }
    }),
  ]
})
