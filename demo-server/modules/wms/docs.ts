/*
 * Serves inbound orders, outbound orders and transfers, which share one table and differ by
 * `kind`. `serve` registers the same routes for each kind; a request finds its document through
 * `docOf`, and the changes themselves are made by the functions of `docBook.ts`. On the way out
 * `showHead` adds warehouse names for lists, and `showDoc` builds on it to add the lines for a
 * single document. The module also declares the menu pages, number rules and approval process,
 * files movements when `stockMoved` fires, and reminds users of transfers to receive.
 */
import type { StockDoc, StockDocPayload, StockDocRow } from '../../../src/api/wms/doc.ts'
import type { StockDocKind } from '../../../src/utils/wms/helpers.ts'
import { NotFound, type Text } from '../../answers.ts'
import { stockMoved } from '../../books/stock.ts'
import { defineModule, type Api, type Call, type PageMenu } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { approver, flow, head } from '../workflow/design.ts'
import {
  confirmStockDoc,
  draftStockDoc,
  editStockDoc,
  fileMovements,
  receiveTransfer,
  removeStockDoc,
  reverseStockDoc,
  stockDocs,
  type StoredStockDoc,
} from './docBook.ts'
import { operationsGroup } from './menuGroups.ts'
import { COST_PERM, equals, isInRange, locationCode, materialNames, warehouseName } from './stockNames.ts'

/**
 * The kind is part of the path, the component and each permission, so it must match the names used
 * in `serve`. For kinds other than transfer the last spread is `false`, which adds no button.
 */
const page = (kind: StockDocKind, id: number, name: Text, icon: string): PageMenu => ({
  id,
  name,
  path: kind,
  component: `wms/${kind}/index`,
  icon,
  perms: `wms:${kind}:list`,
  roles: ['warehouse', 'gm'],
  buttons: {
    [`wms:${kind}:add`]: ['新增', 'Add'],
    [`wms:${kind}:edit`]: ['编辑', 'Edit'],
    [`wms:${kind}:remove`]: ['删除', 'Delete'],
    [`wms:${kind}:confirm`]: ['确认', 'Confirm'],
    [`wms:${kind}:reverse`]: ['冲销', 'Reverse'],
    ...(kind === 'transfer' && { 'wms:transfer:receive': ['收货', 'Receive'] as Text }),
  },
})

const warehousesOf = ({ warehouseId, items }: StoredStockDoc) => [
  ...new Set([warehouseId, ...items.flatMap((line) => line.warehouseId ?? [])]),
]

/**
 * Leaves out the lines and the kind. `warehouseNames` is filled only when the document touches
 * more than one warehouse, and `showDoc` takes that as the sign to name a warehouse on each line.
 */
function showHead(db: Database, doc: StoredStockDoc): StockDocRow {
  const { items: _items, kind: _kind, ...fields } = doc
  const names = warehousesOf(doc).map((id) => warehouseName(db, id))
  return {
    ...fields,
    warehouseName: names[0]!,
    warehouseNames: names.length > 1 ? names : null,
    toWarehouseName: warehouseName(db, doc.toWarehouseId) || null,
  }
}

function showDoc({ db, can }: Call, doc: StoredStockDoc): StockDoc {
  const shown = showHead(db, doc)
  // Whoever edits a draft has to get the prices back, or saving would erase them.
  const showsCosts = can(COST_PERM) || (doc.status === 'DRAFT' && can(`wms:${doc.kind}:edit`))
  // Lines get their position as id, starting at 1, so an id holds only for the present order of
  // the lines. Hidden costs are sent as null, and the warehouse of a line is null when the head
  // already tells it.
  const items = doc.items.map((line, index) => ({
    ...line,
    ...materialNames(db, line.materialId),
    id: index + 1,
    warehouseId: shown.warehouseNames ? line.warehouseId : null,
    warehouseName: shown.warehouseNames ? warehouseName(db, line.warehouseId) : null,
    locationCode: locationCode(db, line.locationId),
    toLocationCode: locationCode(db, line.toLocationId),
    costPrice: showsCosts ? line.costPrice : null,
  }))
  return { ...shown, items }
}

/**
 * All filters have to pass. The warehouse filter passes if it fits the source, the warehouse of
 * some line or the target, so a transfer is found from both ends.
 */
const isWanted = (doc: StoredStockDoc, query: Call['query']) =>
  isFound(query.docNo, doc.docNo) &&
  (['bizType', 'ioCategory', 'status'] as const).every((key) => equals(doc[key], query[key])) &&
  [...warehousesOf(doc), doc.toWarehouseId].some((id) => equals(id, query.warehouseId)) &&
  isInRange(doc.bizDate, query)

function serve({ db, get, post, put, del }: Api, kind: StockDocKind): void {
  const path = `/wms/${kind}`
  const needs = (action: string) => ({ perm: `wms:${kind}:${action}` })
  // A document of another kind counts as not found. Permissions are named by kind, so without this
  // check the right to one kind would reach the others through their shared table.
  function docOf(id: number) {
    const doc = db(stockDocs).get(id)
    if (doc.kind !== kind) throw new NotFound()
    return doc
  }

  get(
    path,
    ({ query }) => {
      const found = db(stockDocs).rows.filter((doc) => doc.kind === kind && isWanted(doc, query))
      // Reversing puts the rows added last at the top. The page is cut before `showHead` runs, so
      // names are looked up only for the rows that are sent, while `total` counts all that were
      // found.
      const { records, total } = toPage(found.toReversed(), query)
      return { records: records.map((doc) => showHead(db, doc)), total }
    },
    needs('list'),
  )
  // A material's history leads to its documents.
  get(`${path}/:id`, (call) => showDoc(call, docOf(call.id)), {
    perm: [`wms:${kind}:list`, 'wms:stock:list', 'wms:material:list'],
  })
  post<number, StockDocPayload>(path, (call) => draftStockDoc(call, kind, call.body).id, needs('add'))
  put<void, StockDocPayload>(
    `${path}/:id`,
    (call) => editStockDoc(call, docOf(call.id), call.body),
    needs('edit'),
  )
  // Each id goes through `docOf` before the first removal starts, so an unknown id or one of
  // another kind stops the request while all documents are still there.
  del(
    `${path}/:ids`,
    (call) => call.ids.map(docOf).forEach((doc) => removeStockDoc(call, doc)),
    needs('remove'),
  )
  post(`${path}/:id/confirm`, (call) => confirmStockDoc(call, docOf(call.id)), needs('confirm'))
  // Answers with the id of the document that `reverseStockDoc` returns.
  post(`${path}/:id/reverse`, (call) => reverseStockDoc(call, docOf(call.id)).id, needs('reverse'))
  // Only transfers can be in transit, so the route exists for them alone, like the button in
  // `page`.
  if (kind === 'transfer') {
    post(`${path}/:id/receive`, (call) => receiveTransfer(call, docOf(call.id)), needs('receive'))
  }
}

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      operationsGroup(
        page('in', 4011, ['入库单', 'Inbound Orders'], 'ImportOutlined'),
        page('out', 4012, ['出库单', 'Outbound Orders'], 'ExportOutlined'),
        page('transfer', 4013, ['调拨单', 'Transfer Orders'], 'SwapOutlined'),
      ),
    ],
  },
  codeRules: {
    wms_in: codeRule(['入库单', 'Inbound order'], 'IN'),
    wms_out: codeRule(['出库单', 'Outbound order'], 'OUT'),
    wms_transfer: codeRule(['调拨单', 'Transfer order'], 'TR'),
  },
  processes: [
    {
      key: 'wms_doc',
      name: '出入库审批',
      category: 'INVENTORY',
      icon: 'SwapOutlined',
      document: '出入库单',
      perm: 'wms:stock:list',
      variables: [
        { field: 'bizDate', label: '业务日期', type: 'DATE' },
        { field: 'totalQty', label: '合计数量', type: 'NUMBER' },
        { field: 'remark', label: '备注', type: 'TEXTAREA' },
      ],
      unpublished: true,
      flow: flow(approver('仓库主管审批', head())),
    },
  ],
  listeners: [stockMoved.listen(fileMovements)],

  routes(api) {
    // `as const` keeps the three words as literal types, which `serve` needs for its `kind`.
    for (const kind of ['in', 'out', 'transfer'] as const) serve(api, kind)
  },

  // Nothing is shown when no document waits or the user may not receive. The count goes by status
  // alone and relies on TRANSIT being used for transfers only; the link opens the list with the
  // same status filter.
  dashboard({ db, can, say }) {
    const count = db(stockDocs).rows.filter(({ status }) => status === 'TRANSIT').length
    if (!count || !can('wms:transfer:receive')) return {}
    const title = say('待收货的调拨单', 'Transfer orders to receive')
    const link = '/wms/transfer?status=TRANSIT'
    return { todos: [{ module: say('仓库', 'Warehouse'), title, count, level: 'normal', link }] }
  },
})
