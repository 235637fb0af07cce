// The warehouse's own doings: samples, scrap, supplies for the line, and sets that are packed and unpacked.
import type { StockDocPayload } from '../../../src/api/wms/doc.ts'
import type { AssemblyKind } from '../../../src/enums.ts'
import type { StockDocKind } from '../../../src/utils/wms/helpers.ts'
import type { Actor } from '../../access.ts'
import { incoming, outgoing, plentiful } from '../../books/opening.ts'
import type { StockLine } from '../../books/stock.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { confirmAssembly, draftAssembly } from './assemblies.ts'
import { confirmStockDoc, draftStockDoc, receiveTransfer, reverseStockDoc } from './docBook.ts'
import { warehouseIds } from './places.ts'

/**
 * Narrows a stock line to the fields that document items and assemblies share. A missing location
 * or batch becomes null, and the serials become one comma-separated string; no list and an empty
 * list both end as null, because joining nothing gives a falsy string.
 */
const asPart = ({ materialId, qty, locationId = null, batchNo = null, serials }: StockLine) => ({
  materialId,
  qty,
  locationId,
  batchNo,
  serialNos: serials?.join() || null,
})

/**
 * The turn wraps around the list: with 5 materials, turn 7 picks index 2. The category needs at
 * least one plentiful material, or there is no entry to read the id from.
 */
function materialOf({ db }: Actor, category: string, turn: number): number {
  const all = plentiful(db, category)
  return all[turn % all.length]!.id
}

/**
 * The first line decides the warehouse of the document, so `lines` must not be empty. `head` is
 * spread last and wins over the defaults for warehouse, date and items.
 */
function draft(by: Actor, kind: StockDocKind, lines: StockLine[], head: Partial<StockDocPayload>) {
  // The order of the spreads matters: `asPart` comes second, so its nulls and joined serials end
  // up on the item, while the line's other fields stay.
  const items = lines.map((line) => ({ ...line, ...asPart(line) }))
  return draftStockDoc(by, kind, { warehouseId: lines[0]!.warehouseId, bizDate: day(), items, ...head })
}

/**
 * Takes the same arguments as `draft` and hands back the document, so that a caller can receive or
 * reverse it later.
 */
function confirmed(...[by, ...rest]: Parameters<typeof draft>) {
  const doc = draft(by, ...rest)
  confirmStockDoc(by, doc)
  return doc
}

const product = (by: Actor, turn: number, qty: number) => outgoing(by, materialOf(by, 'FINISHED', turn), qty)
const parts = (by: Actor, turn: number) => outgoing(by, materialOf(by, 'RAW', turn), 20)
/** Development tries out a few pieces of everything in turn. */
function trialParts(by: Actor, turn: number): StockLine[] {
  // Turn 0 takes entries 0 to 23 of the combined list, turn 1 takes 24 to 47. The list has to
  // reach into the slice of the last turn, since `draft` needs a first line.
  const all = ['RAW', 'PACKING'].flatMap((category) => plentiful(by.db, category))
  return all.slice(turn * TRIED, (turn + 1) * TRIED).flatMap(({ id }) => outgoing(by, id, 5))
}

const returned = (by: Actor, turn: number) => [incoming(by.db, materialOf(by, 'FINISHED', turn), 1)]

const SAMPLE = { bizType: 'OTHER', ioCategory: 'SAMPLE', remark: '客户试用样机' }
const SAMPLE_RETURN = { bizType: 'OTHER', ioCategory: 'SAMPLE_RETURN', remark: '试用样机退回' }
const TRIAL = { bizType: 'OTHER', ioCategory: 'RD', remark: '新品试制领料' }
const TRIED = 24
const TO_LINE = { toWarehouseId: warehouseIds.workshop, remark: '线边仓补料' }

/**
 * The kit is the material at `turn`, its components are the next two: turn 6 uses 6, 7 and 8,
 * wrapped by `materialOf`. This only drafts; confirming is up to the caller.
 */
function set(by: Actor, kind: AssemblyKind, turn: number) {
  const warehouseId = warehouseIds.finished
  const idOf = (offset: number) => materialOf(by, 'FINISHED', turn + offset)
  const taken = (offset: number) => outgoing(by, idOf(offset), 1, warehouseId)[0]!
  const made = (offset: number) => incoming(by.db, idOf(offset), 1, { warehouseId })
  // Assembling brings the kit in and takes the components out; taking apart swaps the two
  // functions, and the rest of the code stays the same.
  const [kit, component] = kind === 'ASSEMBLE' ? [made, taken] : [taken, made]
  const items = [component(1), component(2)].map(asPart)
  return draftAssembly(by, {
    kind,
    warehouseId,
    bizDate: day(),
    remark: '展会套装',
    items,
    ...asPart(kit(0)),
  })
}

export default defineModule({
  name: 'wms',
  history({ every, on, after }) {
    every(24, 'sell', 'warehouse', (by, turn) => confirmed(by, 'out', product(by, turn, 2), SAMPLE))
    every(45, 'buy', 'warehouse', (by, turn) => confirmed(by, 'in', returned(by, turn), SAMPLE_RETURN))
    every(70, 'make', 'warehouse', (by, turn) =>
      confirmed(by, 'out', parts(by, turn), { bizType: 'SCRAP', remark: '受潮报废' }),
    )
    // Turns 0, 3, 6 and so on send the goods in transit, and a later step receives the very
    // document confirmed here, kept by the closure.
    every(21, 'make', 'warehouse', (by, turn) => {
      const inTransit = turn % 3 === 0
      const doc = confirmed(by, 'transfer', parts(by, turn), { ...TO_LINE, inTransit })
      if (inTransit) after(1, 'make', 'warehouse', (next) => receiveTransfer(next, doc))
    })
    // The eight turns fall on -82, -72 and so on up to -12, each with its own slice of materials.
    for (let turn = 0; turn < 8; turn += 1)
      on(turn * 10 - 82, 'make', 'warehouse', (by) => confirmed(by, 'out', trialParts(by, turn), TRIAL))
    on(-40, 'make', 'warehouse', (by) => confirmAssembly(by, set(by, 'ASSEMBLE', 0)))
    on(-18, 'make', 'warehouse', (by) => confirmAssembly(by, set(by, 'DISASSEMBLE', 0)))
    on(-6, 'sell', 'warehouse', (by) => reverseStockDoc(by, confirmed(by, 'out', product(by, 3, 1), SAMPLE)))
    // These are left open on purpose of the data: one transfer in transit that nothing here
    // receives, three drafts of stock documents and one draft assembly.
    on(-1, 'book', 'warehouse', (by) => {
      confirmed(by, 'transfer', parts(by, 2), { ...TO_LINE, inTransit: true })
      draft(by, 'transfer', parts(by, 4), TO_LINE)
      draft(by, 'out', product(by, 5, 1), SAMPLE)
      draft(by, 'in', returned(by, 1), SAMPLE_RETURN)
      set(by, 'ASSEMBLE', 6)
    })
  },
})
