import { Refusal } from '../answers.ts'
import { materials } from '../modules/wms/catalogue.ts'
import type { Database } from '../state.ts'
import { materialText, movements } from './stockTables.ts'

/** Parts that come back from a work order or a subcontractor: a mistyped batch would be a new one, without its dates. */
export function expectIssuedBatch(
  db: Database,
  sourceNo: string,
  { materialId, batchNo }: { materialId: number; batchNo?: string | null },
): void {
  if (!db(materials).get(materialId).batchEnabled) return
  const issues = db(movements).rows.filter(
    (move) =>
      move.sourceNo === sourceNo &&
      move.materialId === materialId &&
      move.qty < 0 &&
      ['PRODUCTION', 'OUTSOURCE'].includes(move.docBizType!),
  )
  const issued = [...new Set(issues.map((move) => move.batchNo))]
  if (issued.includes(batchNo?.trim() ?? null)) return
  const [name, batches] = [materialText(db, materialId), issued.join('、')]
  throw new Refusal(
    `${name} 只发过批次 ${batches}，请按原批次退料`,
    `${name} was issued in batch ${batches} only: return it to that`,
  )
}
