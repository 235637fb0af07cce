import { isRefusal } from '@/api/client'
import {
  confirmStockDoc,
  createStockDoc,
  getStockDoc,
  listStockDocs,
  updateStockDoc,
  type StockDoc,
  type StockDocPayload,
  type StockDocRow,
} from '@/api/wms/doc'
import { StockDocStatus } from '@/enums'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { getTodayDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { isSameStored } from '@/utils/mergeEdits'
import { targetOf, type MoveLine } from './moves'

export interface Transferring {
  /** The transfer that the last try has not brought to its end; the next one goes on with it. Without an answer it has no id. */
  draft?: { id?: number; content: string }
  /** What was sent without an answer is newer, if it is there. */
  lastTransferId?: number
}

/** Books the moves as a transfer within the warehouse, and answers the key of the message that says how far it got. */
export async function bookMoves(
  moving: Transferring,
  moves: MoveLine[],
  mayConfirm: boolean,
  mayEdit = true,
): Promise<string> {
  const id = await saveDraft(moving, toTransfer(moves), mayEdit)
  const inApproval = mayConfirm && (await confirmStockDoc('transfer', id))
  moving.draft = undefined
  if (!mayConfirm) return 'mobile.putaway.pending'
  return inApproval ? 'wms.doc.submittedApproval' : 'mobile.putaway.done'
}

/** The last try may have been booked after all, although its answer was lost: the user is told, and gets what it has moved. */
export async function followDraft(moving: Transferring): Promise<StockDoc['items'] | undefined> {
  const { draft } = moving
  if (!draft) return undefined
  const { id } = draft
  const stored = await (id ? getStockDoc('transfer', id) : findSent(moving, draft.content)).catch(
    (error: unknown) => {
      if (isRefusal(error)) return undefined
      throw error
    },
  )
  if (stored) moving.lastTransferId = draft.id = stored.id
  if (stored?.status === StockDocStatus.DRAFT || moving.draft !== draft) return undefined
  // It may still arrive.
  if (!stored && !id) return undefined
  moving.draft = undefined
  if (!stored) return undefined
  const inApproval = stored.status === StockDocStatus.APPROVING
  message.info(translate(inApproval ? 'wms.doc.submittedApproval' : 'mobile.putaway.doneBefore'))
  return stored.items
}

async function saveDraft(moving: Transferring, payload: StockDocPayload, mayEdit: boolean): Promise<number> {
  const content = JSON.stringify(payload)
  const { draft } = moving
  const isSame = draft?.content === content
  // Who may not change the draft leaves it to the office.
  if (draft?.id && (isSame || mayEdit)) {
    if (!isSame) {
      // Whatever becomes of the answer, it is no longer what it was.
      draft.content = ''
      await updateStockDoc('transfer', draft.id, payload)
    }
    moving.draft = { id: draft.id, content }
    return draft.id
  }
  moving.lastTransferId ??= (await latestTransfers(payload))[0]?.id ?? 0
  moving.draft = { content }
  const id = await createStockDoc('transfer', payload).catch((error: unknown) => {
    if (isRefusal(error)) moving.draft = draft
    throw error
  })
  moving.draft = { id, content }
  moving.lastTransferId = id
  return id
}

/** What was sent without an answer may be there, under a number that nobody was told. */
async function findSent(
  { lastTransferId = 0 }: Transferring,
  content: string,
): Promise<StockDoc | undefined> {
  const payload = JSON.parse(content) as StockDocPayload
  const { user } = useUserStore()
  // Others, and the same user before, may have moved just as much to the same place.
  const own = (await latestTransfers(payload)).filter(
    ({ id, createBy }) => id > lastTransferId && createBy === user?.id,
  )
  const docs = await Promise.all(own.map(({ id }) => getStockDoc('transfer', id)))
  return docs.find(({ items }) =>
    isSameStored(
      items,
      payload.items.map((line, index) => ({ ...items[index], ...line })),
    ),
  )
}

/** The newest first. Whoever may not see the list goes without. */
async function latestTransfers({ warehouseId, bizDate }: StockDocPayload): Promise<StockDocRow[]> {
  if (!useUserStore().hasPerm('wms:transfer:list')) return []
  const asked = { warehouseId, beginDate: bizDate, endDate: bizDate }
  return (await listStockDocs('transfer', { ...asked, current: 1, size: 20 })).records
}

const toTransfer = (moves: MoveLine[]): StockDocPayload => ({
  warehouseId: moves[0]!.warehouseId,
  toWarehouseId: moves[0]!.warehouseId,
  bizDate: getTodayDate(),
  remark: '移动上架',
  items: moves.map((line) => ({
    materialId: line.materialId,
    qty: line.qty!,
    locationId: line.locationId,
    toLocationId: targetOf(line),
    batchNo: line.batchNo || null,
    serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
  })),
})
