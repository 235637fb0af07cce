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
import { isSameContent } from '@/utils/sameContent'
import { isMove, type MoveLine, type Moving } from './moves'

/** Books the moves as a transfer within the warehouse, and answers the key of the message that says how far it got. */
export async function bookMoves(moving: Moving, mayConfirm: boolean): Promise<string> {
  await followDraft(moving)
  if (!moving.lines.some(isMove)) return 'mobile.putaway.done'
  const id = await saveDraft(moving)
  const inApproval = mayConfirm && (await confirmStockDoc('transfer', id))
  moving.draft = undefined
  if (!mayConfirm) return 'mobile.putaway.pending'
  return inApproval ? 'wms.doc.submittedApproval' : 'mobile.putaway.done'
}

/** The last try may have been booked after all, although its answer was lost: nothing moves twice. */
async function followDraft(moving: Moving): Promise<void> {
  if (!moving.draft) return
  const { id, content } = moving.draft
  const stored = await getStockDoc('transfer', id).catch((error: unknown) => {
    if (isRefusal(error)) return undefined
    throw error
  })
  if (stored?.status === StockDocStatus.DRAFT) return
  moving.draft = undefined
  if (!stored) return
  const moved = (JSON.parse(content) as StockDocPayload).items
  for (const line of moving.lines) {
    if (moved.some((item) => isSameContent(item, toItem(moving, line))))
      Object.assign(line, { toLocationId: null, serials: [] })
  }
}

async function saveDraft(moving: Moving): Promise<number> {
  const payload = toTransfer(moving)
  const content = JSON.stringify(payload)
  const { draft } = moving
  if (draft && draft.content !== content) await updateStockDoc('transfer', draft.id, payload)
  const id = draft?.id ?? (await createStockDoc('transfer', payload))
  moving.draft = { id, content }
  return id
}

const toTransfer = (moving: Moving): StockDocPayload => ({
  warehouseId: moving.warehouseId!,
  toWarehouseId: moving.warehouseId,
  bizDate: getTodayDate(),
  remark: '移动上架',
  items: moving.lines.filter(isMove).map((line) => toItem(moving, line)),
})

const toItem = (
  { source }: Moving,
  { materialId, qty, toLocationId, batchNo, serialEnabled, serials }: MoveLine,
): StockDocPayload['items'][number] => ({
  materialId,
  qty: qty!,
  locationId: source!.id,
  toLocationId,
  batchNo: batchNo || null,
  serialNos: serialEnabled === 1 ? serials.join() : null,
})
