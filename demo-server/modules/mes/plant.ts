// What the factory works with. Routings, work orders and reports refer to these tables.
import type { EquipmentPayload } from '../../../src/api/mes/equipment.ts'
import type { EquipmentStop } from '../../../src/api/mes/equipmentStop.ts'
import type { MaintenanceOrder } from '../../../src/api/mes/maintenance.ts'
import type { MoldPayload } from '../../../src/api/mes/mold.ts'
import type { WorkCenter } from '../../../src/api/mes/workCenter.ts'
import type { EquipmentStatus, MoldStatus } from '../../../src/enums.ts'
import { day } from '../../clock.ts'
import { defineTable, type Row } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'

/**
 * The numbers are the ids of the rows in `workCenters`, which follow the order of `centers`.
 * Change both together, and keep SMT and DIP lowest, because the location of a machine is told by
 * comparing with DIP.
 */
export const WORK_CENTER = { SMT: 1, DIP: 2, ASM: 3, TEST: 4, PACK: 5 } as const

const { SMT, DIP, ASM, TEST, PACK } = WORK_CENTER

const centers: [code: string, name: string, laborRate: number, overheadRate: number, resources: number][] = [
  ['SMT', '贴片线', 42, 65, 2],
  ['DIP', '插件焊接线', 36, 28, 4],
  ['ASM', '总装线', 35, 22, 6],
  ['TEST', '老化测试区', 38, 30, 3],
  ['PACK', '包装线', 30, 12, 3],
]

/**
 * All five work eight hours from Monday to Friday; only the columns of `centers` differ.
 */
export const workCenters = defineTable<WorkCenter>(() =>
  centers.map(([code, name, laborRate, overheadRate, resources]) => ({
    code,
    name,
    laborRate,
    overheadRate,
    resources,
    dailyHours: 8,
    workDays: '1,2,3,4,5',
    remark: null,
    status: 1,
  })),
)

export type StoredEquipment = Row & EquipmentPayload

/** The first five have the ids of their work centres and do their everyday work. */
const machines: [
  code: string,
  name: string,
  model: string,
  workCenterId: number | null,
  status: EquipmentStatus,
  cycleDays: number | null,
  daysSinceMaintenance?: number,
][] = [
  ['SMT-01', '高速贴片机', 'HS-480', SMT, 'RUNNING', 30, 12],
  ['DIP-01', '波峰焊机', 'WS-350', DIP, 'RUNNING', 30, 26],
  ['ASM-01', '自动锁螺丝机', 'AS-4', ASM, 'RUNNING', 90, 40],
  ['TEST-01', '高温老化房', 'BI-20', TEST, 'RUNNING', 180, 75],
  ['PACK-01', '自动封箱贴标机', 'PL-60', PACK, 'RUNNING', 60, 63],
  ['SMT-02', '中速贴片机', 'MS-240', SMT, 'REPAIR', 30, 20],
  ['ASM-02', '超声波焊接机', 'UW-20', ASM, 'IDLE', 90, 8],
  ['AIR-01', '螺杆空压机', 'SC-22', null, 'RUNNING', null],
  ['DIP-00', '手浸锡炉', 'SP-10', DIP, 'SCRAPPED', 30, 300],
]

/**
 * The rows are built inside a function, so their dates count from the clock at that time and not
 * from the loading of the module. ASM-02 has index 6 and was bought 600 + 6 × 97 = 1182 days ago.
 * A machine without a work centre stands in the power room, and one without a last maintenance,
 * such as AIR-01, gets null.
 */
export const equipment = defineTable<StoredEquipment>(() =>
  machines.map(([code, name, model, workCenterId, status, maintainCycleDays, since], index) => ({
    code,
    name,
    model,
    workCenterId,
    location: workCenterId ? (workCenterId <= DIP ? '一楼贴片车间' : '二楼装配车间') : '动力房',
    purchaseDate: day(-600 - index * 97),
    status,
    maintainCycleDays,
    lastMaintainDate: since ? day(-since) : null,
    remark: null,
  })),
)

/**
 * The code and name of the machine aren't stored, so whoever shows a row takes them from
 * `equipment`.
 */
export type StoredMaintenance = Omit<MaintenanceOrder, 'equipmentCode' | 'equipmentName'>
/**
 * The length isn't stored either; it follows from start and end.
 */
export type StoredStop = Omit<EquipmentStop, 'equipmentCode' | 'equipmentName' | 'hours'>

export const maintenanceOrders = defineTable<StoredMaintenance>()
export const stops = defineTable<StoredStop>()

/**
 * Takes a space or a T between date and time. Reading both ends as UTC keeps the time zone and
 * clock changes of the host out of the difference.
 */
const instantOf = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`)

/**
 * From 2026-03-04 23:00:00 to 2026-03-05 02:00:00 is 3. The result is negative when the end comes
 * first.
 */
export const hoursBetween = (start: string, end: string): number =>
  (instantOf(end) - instantOf(start)) / 3_600_000

export interface StoredMold extends Row, MoldPayload {
  /**
   * IN_USE while a work order has it, and AVAILABLE again once that order is closed.
   */
  status: MoldStatus
  /** Where it is while it is issued. */
  woId: number | null
  /**
   * Set and cleared together with the id.
   */
  woNo: string | null
  equipmentId: number | null
}

/**
 * An empty list of products ties the tool to none in particular, and a null life means no limit.
 * FX-002 has used 91.35 % of its life and MD-002 more than all of it, so the data shows both
 * cases.
 */
const tools: [
  code: string,
  name: string,
  moldType: string,
  spec: string,
  cavities: number,
  designLife: number | null,
  usedCount: number,
  productCodes: string[],
][] = [
  ['FX-001', '通用波峰焊载具', 'FIXTURE', '350×300 合成石', 4, 50_000, 18_420, []],
  ['FX-002', '温控器测试治具', 'FIXTURE', '气动 双工位', 2, 100_000, 91_350, ['THA-100', 'THA-110']],
  ['MD-001', '面板热熔模', 'MOLD', '86 型', 2, 200_000, 64_800, ['THB-200', 'THB-210']],
  ['MD-002', '执行器压装模', 'MOLD', 'DN20/DN25', 1, 80_000, 80_260, ['VAC-020', 'VAC-025']],
  ['MD-003', '导轨外壳焊头', 'MOLD', '20 kHz 钛合金', 1, 150_000, 32_100, ['MTR-110', 'MTR-310']],
  ['GG-001', '面板平面度检具', 'GAUGE', '0.05 mm', 1, null, 5_230, []],
]

/**
 * Product codes become ids through the materials of the same database. A code that the catalogue
 * doesn't have is dropped without an error.
 */
export const molds = defineTable<StoredMold>((db) =>
  tools.map(([code, name, moldType, spec, cavities, designLife, usedCount, productCodes], index) => ({
    code,
    name,
    moldType,
    spec,
    cavities,
    designLife,
    warnRatio: 90,
    usedCount,
    location: `工装架 A-0${index + 1}`,
    productIds: db(materials).rows.flatMap((material) =>
      productCodes.includes(material.code) ? material.id : [],
    ),
    remark: null,
    status: 'AVAILABLE',
    woId: null,
    woNo: null,
    equipmentId: null,
  })),
)
