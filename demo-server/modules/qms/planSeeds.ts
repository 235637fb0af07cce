/*
 * Builds the inspection plans that the plan table starts with. Small helpers make the items and
 * the sampling settings, and planSeeds spreads them into complete payloads, with later spreads
 * overriding earlier defaults. The payloads carry no ids; the plan table checks them and numbers
 * their items like plans entered by a user.
 */
import type { InspectionPlanPayload } from '../../../src/api/qms/plan.ts'
import type { InspectionLevel, InspectionType } from '../../../src/enums.ts'
import type { Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'

type Item = InspectionPlanPayload['items'][number]

/**
 * A null limit leaves that side open: the torque item has a lower limit of 2.5 and no upper one.
 */
const measured = (
  name: string,
  lowerLimit: number | null,
  upperLimit: number | null,
  unit: string,
): Item => ({
  name,
  method: 'QUANTITATIVE',
  standard: null,
  lowerLimit,
  upperLimit,
  unit,
  critical: false,
})
const judged = (name: string, standard: string): Item => ({
  name,
  method: 'QUALITATIVE',
  standard,
  lowerLimit: null,
  upperLimit: null,
  unit: null,
  critical: false,
})
/**
 * Wraps either kind of item and returns a copy.
 */
const critical = (item: Item): Item => ({ ...item, critical: true })

/**
 * The other two modes start from these nulls, so a plan carries no settings of a mode it does not
 * use.
 */
const FULL = {
  samplingMode: 'FULL',
  fixedQty: null,
  acceptQty: null,
  aql: null,
  inspectionLevel: null,
} as const
/**
 * fixed(13, 1) inspects 13 pieces and accepts one defect; a lot of 10 is inspected whole, still
 * accepting one.
 */
const fixed = (fixedQty: number, acceptQty = 0) => ({
  ...FULL,
  samplingMode: 'FIXED' as const,
  fixedQty,
  acceptQty,
})
/**
 * Sample size and acceptance number follow from the lot: byAql(1.5, 'II') with a lot of 500 gives
 * 50 pieces and accepts 2. Values outside the sampling tables make soundPlan throw.
 */
const byAql = (aql: number, inspectionLevel: InspectionLevel) => ({
  ...FULL,
  samplingMode: 'AQL' as const,
  aql,
  inspectionLevel,
})

export function planSeeds(db: Database): InspectionPlanPayload[] {
  /** The scope is a material's code or a category. */
  const plan = (name: string, inspType: InspectionType, scope: string) => {
    // A scope that matches no material code is taken for a category, as with RAW. A mistyped code
    // would therefore become a category without an error.
    const materialId = db(materials).rows.find(({ code }) => code === scope)?.id ?? null
    return {
      name,
      inspType,
      materialId,
      materialCategory: materialId ? null : scope,
      status: 1,
      remark: null,
    }
  }
  // The plan's defaults are spread first, so that a remark given after them replaces the null.
  return [
    {
      ...plan('主板贴片过程检验', 'IPQC', 'PCBA-THA-100'),
      ...fixed(5),
      remark: '每周抽检一次',
      items: [measured('锡膏厚度', 110, 170, 'μm'), judged('焊点外观', '无虚焊、连锡、立碑')],
    },
    {
      ...plan('温控器成品检验', 'FQC', 'THA-100'),
      ...fixed(13, 1),
      items: [
        measured('25℃ 示值', 24.5, 25.5, '℃'),
        judged('按键与显示', '按键灵敏，显示无缺划'),
        critical(judged('耐压', '1500V 1 分钟无击穿')),
      ],
    },
    {
      ...plan('执行器扭矩巡检', 'IPQC', 'VAC-020'),
      ...fixed(1),
      items: [critical(measured('输出扭矩', 2.5, null, 'N·m'))],
    },
    {
      ...plan('导轨外壳来料检验', 'IQC', 'HSG-003'),
      ...byAql(1, 'S3'),
      items: [
        critical(measured('卡槽宽度', 35.1, 35.5, 'mm')),
        measured('壁厚', 1.8, 2.2, 'mm'),
        judged('外观', '无缩水、毛刺、色差'),
      ],
    },
    {
      ...plan('原材料通用来料检验', 'IQC', 'RAW'),
      ...byAql(1.5, 'II'),
      remark: '没有专用方案的原材料',
      items: [
        judged('外观', '无破损、氧化、脏污'),
        judged('包装与标识', '包装完好，批次标识清晰'),
        critical(judged('规格型号', '与订单和承认书一致')),
      ],
    },
    ...['SEMI', 'FINISHED'].map((category) => ({
      ...plan(category === 'SEMI' ? '半成品首件检验' : '成品首件检验', 'FAI', category),
      ...FULL,
      items: [judged('外观', '与样件一致'), critical(judged('用料核对', '与 BOM 和工艺文件一致'))],
    })),
  ]
}
