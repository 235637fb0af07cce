import { Refusal } from '../answers.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { serialList } from '../modules/wms/stockNames.ts'
import { sumOf } from '../money.ts'
import type { Database } from '../state.ts'
import { materialText, movements, unitCostOf } from './stockTables.ts'

/** To a work order or a subcontracted one. */
const issuesOf = (db: Database, sourceNo: string, materialId: number) =>
  db(movements).rows.filter(
    (move) =>
      move.sourceNo === sourceNo &&
      move.materialId === materialId &&
      move.qty < 0 &&
      ['PRODUCTION', 'OUTSOURCE'].includes(move.docBizType!),
  )

/** Of one piece, when it was issued: there may be none left in stock. What was used up without that costs what it does now. */
export function issuedCost(db: Database, sourceNo: string, materialId: number): number {
  const issued = issuesOf(db, sourceNo, materialId)
  return issued.length
    ? sumOf(issued, ({ costAmount }) => costAmount) / sumOf(issued, ({ qty }) => qty)
    : unitCostOf(db, materialId)
}

/**
 * Parts that come back from a work order or a subcontractor: a mistyped batch would be a new one without its dates, and a
 * mistyped serial number a new piece.
 */
export function expectIssued(
  db: Database,
  sourceNo: string,
  {
    materialId,
    batchNo,
    serialNos,
  }: { materialId: number; batchNo?: string | null; serialNos?: string | null },
): void {
  const issues = issuesOf(db, sourceNo, materialId)
  const name = materialText(db, materialId)
  const batches = [...new Set(issues.flatMap((move) => move.batchNo ?? []))]
  if (db(materials).get(materialId).batchEnabled && !batches.includes(batchNo?.trim() ?? '')) {
    throw new Refusal(
      `${name} 只发过批次 ${batches.join('、')}，请按原批次退料`,
      `${name} was issued in batch ${batches.join(', ')} only: return it to that`,
    )
  }
  const pieces = new Set(issues.flatMap(({ serials }) => serials))
  const unknown = serialList(serialNos).find((serialNo) => !pieces.has(serialNo))
  if (unknown) {
    throw new Refusal(
      `${name} 没有发过序列号 ${unknown}，请核对`,
      `${name} was not issued with serial number ${unknown}: check it`,
    )
  }
}
