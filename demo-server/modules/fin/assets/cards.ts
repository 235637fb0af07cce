/*
 * Puts fixed assets on the finance menu and the API, leaving the bookkeeping rules to the asset
 * book. Routes look up the asset by id and hand it on with the request body; the page of
 * depreciation lines is put together here from the charges of the assets. A listener adds a
 * warning to the month-end check while charges are still due, and the module's history fills the
 * demo with cards.
 */
import type {
  AssetDepreciationLine,
  AssetDisposalPayload,
  AssetMove,
  AssetMovePayload,
  AssetPayload,
  FixedAsset,
} from '../../../../src/api/fin/asset.ts'
import { Refusal } from '../../../answers.ts'
import { bills, cancelBill } from '../../../books/bills.ts'
import { voucherOf } from '../../../books/vouchers.ts'
import { defineModule } from '../../../module.ts'
import { toPage } from '../../../resource.ts'
import type { Database } from '../../../state.ts'
import { check, monthChecked } from '../monthEnd.ts'
import { deptName } from '../names.ts'
import {
  addAsset,
  assetMoves,
  assets,
  chargesDue,
  chargesOf,
  disposeAsset,
  editAsset,
  expectHeld,
  figuresOf,
  moveAsset,
  runDepreciation,
  showAsset,
  undoDepreciation,
  type StoredAsset,
} from './assetBook.ts'
import { assetHistory } from './assetHistory.ts'
import { assetMenu } from './menu.ts'

/**
 * The action must match a permission declared in the menu above the routes, either the page's own
 * list or one of its buttons.
 */
const needs = (action: string) => ({ perm: `fin:asset:${action}` })

export default defineModule({
  name: 'fin',
  menus: assetMenu({
    id: 7211,
    name: ['固定资产', 'Fixed Assets'],
    path: 'asset',
    icon: 'DesktopOutlined',
    perms: 'fin:asset:list',
    buttons: {
      'fin:asset:add': ['新增资产', 'Add assets'],
      'fin:asset:edit': ['编辑和处置', 'Edit and dispose'],
      'fin:asset:move': ['领用、归还和调拨', 'Assign, return and transfer'],
      'fin:asset:remove': ['删除资产', 'Delete assets'],
      'fin:asset:depreciate': ['计提折旧', 'Run depreciation'],
    },
  }),
  history: assetHistory,
  listeners: [
    monthChecked.listen(({ db }, { period, checks }) => {
      const { length } = chargesDue(db, period)
      const finding = [`${length} 项资产尚未计提折旧`, `Assets without depreciation: ${length}`] as const
      // With nothing due the finding is false instead of a text. The spread makes a mutable copy
      // of the readonly pair.
      checks.push(check('WARN', ['计提折旧', 'Depreciation'], length > 0 && [...finding]))
    }),
  ],

  routes({ db, get, post, put, del, resource }) {
    // Adding and editing are left out here because they have routes of their own that go through
    // the asset book.
    resource<StoredAsset, FixedAsset>('/fin/asset', assets, {
      only: ['list', 'get', 'remove'],
      perms: 'fin:asset',
      search: ['code', 'name', 'custodianName', 'location'],
      show: (asset) => showAsset(db, asset),
      // Both checks come before the bill is cancelled, so a refused deletion leaves the payable
      // alone. A card without a bill has nothing to cancel.
      removing(asset, call) {
        expectHeld(db, asset)
        if (figuresOf(db, asset).depreciatedMonths) {
          throw new Refusal('已计提折旧的资产不能删除', 'A depreciated asset cannot be deleted')
        }
        if (db(bills).find(asset.billId)) cancelBill(call, asset.billId!)
      },
    })
    post<number, AssetPayload>('/fin/asset', (call) => addAsset(call, call.body).id, needs('add'))
    put<void, AssetPayload>(
      '/fin/asset/:id',
      (call) => editAsset(call, db(assets).get(call.id), call.body),
      needs('edit'),
    )
    // Disposal shares the edit permission, as the button's label says.
    post<void, AssetDisposalPayload>(
      '/fin/asset/:id/dispose',
      (call) => disposeAsset(call, db(assets).get(call.id), call.body),
      needs('edit'),
    )
    post<void, AssetMovePayload>(
      '/fin/asset/:id/move',
      (call) => moveAsset(call, db(assets).get(call.id), call.body),
      needs('move'),
    )
    // Newest first: the moves are stored in the order they were added, and the reversed list is a
    // copy, so the table keeps its order.
    get<AssetMove[]>(
      '/fin/asset/:id/moves',
      ({ id }) =>
        db(assetMoves)
          .rows.filter(({ assetId }) => assetId === id)
          .toReversed(),
      needs('list'),
    )
    // Without a period in the query, Number gives NaN, which linesOf treats as no filter and so
    // lists all periods.
    get(
      '/fin/asset/depreciation',
      ({ query }) => toPage(linesOf(db, Number(query.period)), query),
      needs('list'),
    )
    // One path for both directions: POST charges the month and DELETE takes the charge back, under
    // the same permission.
    const run = '/fin/asset/depreciation/:period'
    post<number>(run, (call) => runDepreciation(call, Number(call.params.period)), needs('depreciate'))
    del(run, (call) => undoDepreciation(call, Number(call.params.period)), needs('depreciate'))
  },
})

const linesOf = (db: Database, period: number): AssetDepreciationLine[] =>
  db(assets).rows.flatMap((asset) =>
    chargesOf(db, asset)
      .filter((charge) => !period || charge.period === period)
      .map((charge) => ({
        id: asset.id * 1_000_000 + charge.period,
        period: charge.period,
        assetCode: asset.code,
        assetName: asset.name,
        deptName: deptName(db, charge.deptId),
        amount: charge.amount,
        ...voucherOf(db, charge),
      })),
  )
