/*
 * Plays the booking of moves against a mocked document API whose answers get lost, to show that a
 * second try neither moves goods twice nor forgets them. The order is the same throughout: a
 * booking fails, followDraft finds out what became of the transfer, takeOut removes what has been
 * moved, and the remaining moves are booked. The tests judge this by the documents created and
 * updated, and by what the lines hold afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  confirmStockDoc,
  createStockDoc,
  getStockDoc,
  listStockDocs,
  updateStockDoc,
  type StockDoc,
  type StockDocPayload,
} from '@/api/wms/doc'
import type { StockRow } from '@/api/wms/stock'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { isMove, showStock, takeOut, type Moving } from './moves'
import { bookMoves, followDraft, type Transferring } from './transfer'

vi.mock('@/api/wms/doc')

const row = (materialId: number, qty: number, serialEnabled = 0) =>
  ({
    id: materialId,
    materialId,
    warehouseId: 1,
    locationId: 2,
    qty,
    frozenQty: 0,
    serialEnabled,
  }) as StockRow
/**
 * Gives one string for each created document, with the serial numbers in place of the quantity
 * where there are some: "3: 5,4: S1" is 5 of material 3 and S1 of material 4.
 */
const sent = () =>
  vi
    .mocked(createStockDoc)
    .mock.calls.map(([, { items }]) =>
      items.map(({ materialId, qty, serialNos }) => `${materialId}: ${serialNos ?? qty}`).join(),
    )

beforeEach(() => {
  // The reset must come first, as it also drops answers that an earlier test queued and did not
  // use.
  vi.resetAllMocks()
  vi.mocked(listStockDocs).mockResolvedValue({ records: [], total: 0 })
  useUserStore().$patch({ user: { id: 1 }, perms: ['wms:transfer:list'] } as never)
  vi.mocked(createStockDoc).mockResolvedValueOnce(42).mockResolvedValueOnce(43)
  // The first confirmation fails and later ones succeed, so by default a document exists whose
  // outcome the client does not know.
  vi.mocked(confirmStockDoc).mockRejectedValueOnce(new Error('no answer')).mockResolvedValue(true)
})

type Work = Moving & Transferring

/**
 * Lines without a quantity or a target are left out, as the page would have nothing to book for
 * them.
 */
const book = (moving: Work, mayConfirm = true) => bookMoves(moving, moving.lines.filter(isMove), mayConfirm)

async function follow(moving: Work): Promise<void> {
  // followDraft may return nothing, and then the lines stay as they are.
  takeOut(moving, (await followDraft(moving)) ?? [])
}

async function tryAgain(moving: Work): Promise<string> {
  await follow(moving)
  return book(moving)
}

/** Five of the twenty pieces of material 3 and the serial number S1 of material 4 have been sent. */
async function loseAnswer(status?: string): Promise<Work> {
  const moving: Work = { lines: [] }
  // Material 6 gets no target here, so it is not part of the first transfer, and a test can add it
  // to the second try.
  showStock(moving, [row(3, 20), row(4, 3, 1), row(6, 8)])
  Object.assign(moving.lines[0]!, { qty: 5, toLocationId: 9 })
  Object.assign(moving.lines[1]!, { qty: 1, toLocationId: 9, serials: ['S1'] })
  await expect(book(moving)).rejects.toThrow('no answer')
  // The document that the server shows later has exactly the items that were sent, whatever a test
  // changes on the lines in between. Without a status, reading it fails as for a deleted one.
  const { items } = vi.mocked(createStockDoc).mock.calls[0]![1]
  if (status) vi.mocked(getStockDoc).mockResolvedValue({ id: 42, status, items } as never)
  else vi.mocked(getStockDoc).mockRejectedValue(Object.assign(new Error('gone'), { code: 400 }))
  return moving
}

test('a second try goes on with the same transfer as it is now, and one in approval is not called put away', async () => {
  const moving = await loseAnswer('DRAFT')
  // The quantity changes between the tries, and the draft must follow each time: the updates carry
  // 6 and then 5, while just one document is ever created.
  moving.lines[0]!.qty = 6
  vi.mocked(updateStockDoc).mockRejectedValueOnce(new Error('no answer either'))
  await expect(tryAgain(moving)).rejects.toThrow('no answer either')
  moving.lines[0]!.qty = 5
  expect(await tryAgain(moving)).toBe('wms.doc.submittedApproval')
  expect(sent()).toEqual(['3: 5,4: S1'])
  expect(vi.mocked(updateStockDoc).mock.calls.map(([, , { items }]) => items[0]!.qty)).toEqual([6, 5])
  expect(moving.draft).toBeUndefined()
})

test.each([
  ['DONE', '上一次提交的物料已经上架，请核对剩余库存'],
  ['APPROVING', '已提交出入库审批'],
])(
  'what is %s although the answer was lost is not moved again, however its line was changed',
  async (status, told) => {
    const moving = await loseAnswer(status)
    const info = vi.spyOn(message, 'info')
    // Both lines were edited after sending. Material 3 drops out altogether, as its target is
    // cleared. Of S1 and S2 only S2 is left, and it keeps its target, so the second document holds
    // S2 and the 8 of material 6.
    Object.assign(moving.lines[0]!, { qty: 6, toLocationId: 8 })
    Object.assign(moving.lines[1]!, { qty: 2, serials: ['S1', 'S2'] })
    moving.lines[2]!.toLocationId = 9
    await tryAgain(moving)
    expect(sent()).toEqual(['3: 5,4: S1', '4: S2,6: 8'])
    expect(info).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(told))
  },
)

test('a transfer that somebody has deleted is made anew', async () => {
  const moving = await loseAnswer()
  await tryAgain(moving)
  expect(sent()).toEqual(['3: 5,4: S1', '3: 5,4: S1'])
})

test.each([
  ['goes on with the draft that is there', true],
  ['takes no other draft of just as many goods for it', false],
])('after a creation without an answer, a second try %s', async (_, hasArrived) => {
  const docs: StockDoc[] = []
  // unshift returns the new length, which equals the id just given, so store can serve as the
  // answer of createStockDoc. It also puts the newest document first in the list.
  const store = (body: StockDocPayload, createBy = 1) =>
    docs.unshift({ ...body, id: docs.length + 1, createBy, status: 'DRAFT' } as StockDoc)
  vi.mocked(listStockDocs).mockImplementation(async () => ({ records: [...docs], total: docs.length }))
  vi.mocked(getStockDoc).mockImplementation(async (_, id) => docs.find((doc) => doc.id === id)!)
  vi.mocked(createStockDoc)
    .mockReset()
    .mockImplementation(async (_, body) => store(body))
  const moving: Work = { lines: [] }
  showStock(moving, [row(3, 20)])
  Object.assign(moving.lines[0]!, { qty: 5, toLocationId: 9 })
  // The second round repeats this with older documents of the same content present. Each round
  // adds two documents of user 1: one booked normally, and one from the lost creation or, if that
  // one belongs to user 2, from the second try.
  for (const moved of [2, 4]) {
    await book(moving, false)
    vi.mocked(createStockDoc).mockImplementationOnce(async (_, body) => {
      // The document is stored before the error is thrown, so the server has it although the
      // client gets no id.
      store(body, hasArrived ? 1 : 2)
      throw new Error('no answer')
    })
    await expect(book(moving, false)).rejects.toThrow('no answer')
    await follow(moving)
    expect(await book(moving, false)).toBe('mobile.putaway.pending')
    expect(docs.filter(({ createBy }) => createBy === 1)).toHaveLength(moved)
  }
})

test('goods that arrive later belong to no target that was named before', async () => {
  const moving = await loseAnswer('DONE')
  moving.lines[2]!.toLocationId = 9
  await follow(moving)
  // Material 3 has no target any more and takes the whole new stock of 15. Material 4 has serial
  // numbers and starts at 0. Material 6 had its target when there were 8, so the 4 that came since
  // are not added.
  showStock(moving, [row(3, 15), row(4, 2, 1), row(6, 12)])
  expect(moving.lines.map(({ qty, toLocationId }) => [qty, toLocationId])).toEqual([
    [15, null],
    [0, null],
    [8, 9],
  ])
})
