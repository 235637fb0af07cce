import { Refusal } from '../answers.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { serialList } from '../modules/wms/stockNames.ts'
import type { Database } from '../state.ts'
import { materialText, movements } from './stockTables.ts'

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
  const issues = db(movements).rows.filter(
    (move) =>
      move.sourceNo === sourceNo &&
      move.materialId === materialId &&
      move.qty < 0 &&
      ['PRODUCTION', 'OUTSOURCE'].includes(move.docBizType!),
  )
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
