/*
 * Keeps orders that assemble a kit from components or take one apart, and serves them under
 * `/wms/assembly`. The kit is described by the order itself, with the same part fields as its
 * items, so either side can be issued or received by the same code. An order starts as a draft and
 * can be changed, removed or confirmed only in that state. Confirming posts one stock movement out
 * and one in, then stores both document numbers and marks the order done.
 */
import type { AssemblyDoc, AssemblyPartPayload, AssemblyPayload } from '../../../src/api/wms/assembly.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, type StockLine } from '../../books/stock.ts'
import { unitCostOf } from '../../books/stockTables.ts'
import { defineModule } from '../../module.ts'
import { spread, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Database } from '../../state.ts'
import { materials } from './catalogue.ts'
import { checkHead, checkLine, expectDraft } from './docBook.ts'
import { operationsGroup } from './menuGroups.ts'
import { equals, named, serialList } from './stockNames.ts'

type StoredAssembly = AssemblyPayload &
  Pick<AssemblyDoc, 'id' | 'assemblyNo' | 'status' | 'outDocNo' | 'inDocNo' | 'createByName'>

export const assemblies = defineTable<StoredAssembly>()

export function draftAssembly(by: Actor, input: AssemblyPayload): StoredAssembly {
  // Runs before `nextNo`, so refused input never gets as far as asking for an order number.
  const contents = soundContents(by.db, input)
  const head = { assemblyNo: nextNo(by.db, 'wms_assembly'), outDocNo: null, inDocNo: null }
  return by.db(assemblies).insert({ ...contents, ...head, status: 'DRAFT', ...madeBy(by) })
}

/** What comes in is worth what went out; several lines share that by their reference prices. */
export function confirmAssembly(by: Actor, doc: StoredAssembly): void {
  const { db } = by
  const { assemblyNo: sourceNo, bizDate, warehouseId, items } = doc
  checkDraft(doc)
  checkPeriodOpen(db, bizDate)
  if (!items.length) throw new Refusal('请至少添加一个子件', 'Add at least one component')
  // The two kinds mirror each other: assembling uses the items and makes the kit, anything else
  // uses the kit and makes the items.
  const [used, made] = doc.kind === 'ASSEMBLE' ? [items, [doc]] : [[doc], items]
  // The sign of `qty` gives the direction: negative for what is issued, positive for what is
  // received.
  const line = (
    { materialId, locationId, batchNo, serialNos }: AssemblyPartPayload,
    qty: number,
  ): StockLine => ({
    warehouseId,
    materialId,
    locationId,
    batchNo,
    qty,
    serials: serialList(serialNos),
  })
  const heading = { docBizType: 'ASSEMBLY', sourceNo, bizDate } as const
  const [outDocNo, inDocNo] = [nextNo(db, 'wms_out', bizDate), nextNo(db, 'wms_in', bizDate)]

  // The issue must come first, because its result carries the cost that the receipt is valued at.
  const issued = moveStock(
    by,
    { ...heading, bizType: 'OUT', docNo: outDocNo },
    used.map((part) => line(part, -part.qty)),
  )
  // Falls through on null and on 0 alike, ending at 1, so a material without a known price still
  // has a weight.
  const priceOf = (id: number) => db(materials).get(id).refCost || unitCostOf(db, id) || 1
  // Issued amounts are negative, hence the minus. If a kit worth 90 comes apart into 2 pieces
  // priced 10 and 1 priced 25, the weights are 20 and 25 and the shares 40 and 50.
  const shares = spread(
    -sumOf(issued, ({ costAmount }) => costAmount),
    made.map(({ materialId, qty }) => qty * priceOf(materialId)),
  )
  // A share covers the whole line, while the stock line wants the cost of one unit: 40 over 2
  // pieces is 20 each.
  const received = made.map((part, index) => ({ ...line(part, part.qty), cost: shares[index]! / part.qty }))
  moveStock(by, { ...heading, bizType: 'IN', docNo: inDocNo }, received)
  Object.assign(doc, { status: 'DONE', outDocNo, inDocNo })
}

const checkDraft = ({ status, assemblyNo }: StoredAssembly) => expectDraft({ status, docNo: assemblyNo })

/**
 * Copies named fields only, so a status or document number sent in the body cannot reach the
 * stored order. The kit passes through `soundPart` like any item, as it has the same fields.
 */
function soundContents(db: Database, input: AssemblyPayload): AssemblyPayload {
  const { kind, warehouseId, bizDate, remark, items = [] } = input
  if (kind !== 'ASSEMBLE' && kind !== 'DISASSEMBLE') throw new Refusal('请选择类型', 'Select the kind')
  checkHead(db, bizDate, warehouseId)
  function soundPart({ materialId, qty, locationId, batchNo, serialNos }: AssemblyPartPayload) {
    checkLine(db, { materialId, qty })
    return { materialId, qty, locationId, batchNo, serialNos }
  }
  if (items.some(({ materialId }) => materialId === input.materialId)) {
    throw new Refusal('子件不能是成套件本身', 'The kit cannot be its own component')
  }
  return { kind, warehouseId, bizDate, remark, ...soundPart(input), items: items.map(soundPart) }
}

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      operationsGroup({
        id: 4014,
        name: ['组装拆卸', 'Assembly Orders'],
        path: 'assembly',
        component: 'wms/assembly/index',
        icon: 'BuildOutlined',
        perms: 'wms:assembly:list',
        roles: ['warehouse', 'gm'],
        buttons: { 'wms:assembly:add': ['维护', 'Maintain'], 'wms:assembly:confirm': ['确认', 'Confirm'] },
      }),
    ],
  },
  codeRules: { wms_assembly: codeRule(['组装拆卸单', 'Assembly order'], 'AS') },

  routes({ db, resource, post, put }) {
    const writing = { perm: 'wms:assembly:add' }
    resource('/wms/assembly', assemblies, {
      only: ['list', 'get', 'remove'],
      perms: { read: 'wms:assembly:list', write: writing.perm },
      show: ({ items: _items, ...head }) => named(db, head),
      // Lines have no stored id; their position counted from 1 serves as one.
      detail: ({ items, warehouseId }) => ({
        items: items.map((part, index) => named(db, { ...part, id: index + 1, warehouseId })),
      }),
      filters: {
        docNo: ({ assemblyNo }, value) => isFound(value, assemblyNo),
        bizType: ({ kind }, value) => equals(kind, value),
      },
      removing: checkDraft,
    })
    post<number, AssemblyPayload>('/wms/assembly', (call) => draftAssembly(call, call.body).id, writing)
    put<void, AssemblyPayload>(
      '/wms/assembly/:id',
      ({ id, body }) => {
        const doc = db(assemblies).get(id)
        checkDraft(doc)
        // Overwrites the contents alone; the order number, status and creator stay, as
        // `soundContents` does not return them.
        Object.assign(doc, soundContents(db, body))
      },
      writing,
    )
    post('/wms/assembly/:id/confirm', (call) => confirmAssembly(call, db(assemblies).get(call.id)), {
      perm: 'wms:assembly:confirm',
    })
  },
})
