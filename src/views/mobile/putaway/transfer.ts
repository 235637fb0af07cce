import { isRefusal } from '@/api/client'
import {
  confirmStockDoc,
  createStockDoc,
  getStockDoc,
  updateStockDoc,
  type StockDocPayload,
} from '@/api/wms/doc'
import { StockDocStatus } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { isMove, type Moving } from './moves'

/** Books the moves as a transfer within the warehouse, and answers the key of the message that says how far it got. */
export async function bookMoves(moving: Moving, mayConfirm: boolean): Promise<string> {
  const id = await saveDraft(moving)
  const inApproval = mayConfirm && (await confirmStockDoc('transfer', id))
  moving.draft = undefined
  if (!mayConfirm) return 'mobile.putaway.pending'
  return inApproval ? 'wms.doc.submittedApproval' : 'mobile.putaway.done'
}

async function saveDraft(moving: Moving): Promise<number> {
  const payload = toTransfer(moving)
  const content = JSON.stringify(payload)
  const { draft } = moving
  if (draft && draft.content !== content && !(await isUpdated(draft.id, payload))) moving.draft = undefined
  const id = moving.draft?.id ?? (await createStockDoc('transfer', payload))
  moving.draft = { id, content }
  return id
}

/** It may have been booked after all, although the answer was lost: then the moves to come need a transfer of their own. */
async function isUpdated(id: number, payload: StockDocPayload): Promise<boolean> {
  try {
    await updateStockDoc('transfer', id, payload)
    return true
  } catch (error) {
    if (isRefusal(error) && !(await isDraft(id))) return false
    throw error
  }
}

async function isDraft(id: number): Promise<boolean> {
  try {
    return (await getStockDoc('transfer', id)).status === StockDocStatus.DRAFT
  } catch (error) {
    // Somebody has deleted it.
    if (isRefusal(error)) return false
    throw error
  }
}

const toTransfer = ({ warehouseId, source, lines }: Moving): StockDocPayload => ({
  warehouseId: warehouseId!,
  toWarehouseId: warehouseId,
  bizDate: getTodayDate(),
  remark: '移动上架',
  items: lines.filter(isMove).map(({ materialId, qty, toLocationId, batchNo, serialEnabled, serials }) => ({
    materialId,
    qty: qty!,
    locationId: source!.id,
    toLocationId,
    batchNo: batchNo || null,
    serialNos: serialEnabled === 1 ? serials.join() : null,
  })),
})
