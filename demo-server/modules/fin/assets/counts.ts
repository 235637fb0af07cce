/*
 * Runs counts of the fixed assets: start copies what the books hold on the assets in scope into a
 * list of items, mark records a finding on an item, addGain appends something that isn't in the
 * books, and finish carries the findings over to the asset book. A count stays CHECKING until
 * finish sets it to DONE; after that the routes refuse to change or delete it. Items live inside
 * their check and are changed in place, which relies on the table handing out the stored record
 * itself.
 */
import type {
  AssetCheck,
  AssetCheckFinding,
  AssetCheckItem,
  AssetCheckPayload,
  AssetGainPayload,
} from '../../../../src/api/fin/assetCheck.ts'
import { madeBy, userName, type Actor } from '../../../access.ts'
import { NotFound, Refusal } from '../../../answers.ts'
import { day, isDate, now } from '../../../clock.ts'
import { isWithinDept } from '../../../dataScope.ts'
import { defineModule } from '../../../module.ts'
import { codeRule, nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { deptName } from '../names.ts'
import { assets, disposeAsset, expectCharged, isDisposed, moveAsset } from './assetBook.ts'
import { assetMenu } from './menu.ts'

type Counts = 'total' | 'checked' | 'movedCount' | 'lossCount' | 'gainCount'
/**
 * The totals are left out of the stored record because show works them out from the items, so they
 * can't drift apart from them.
 */
type StoredCheck = Omit<AssetCheck, Counts> & { items: AssetCheckItem[] }

export const assetChecks = defineTable<StoredCheck>()

const editing = { perm: 'fin:assetCheck:edit' }

export default defineModule({
  name: 'fin',
  menus: assetMenu({
    id: 7212,
    name: ['资产盘点', 'Asset Counts'],
    path: 'asset-check',
    icon: 'AuditOutlined',
    perms: 'fin:assetCheck:list',
    buttons: {
      'fin:assetCheck:add': ['新增盘点', 'Start counts'],
      'fin:assetCheck:edit': ['登记和完成盘点', 'Count and finish'],
      'fin:assetCheck:remove': ['删除盘点', 'Delete counts'],
    },
  }),
  codeRules: { fin_asset_check: codeRule(['资产盘点单', 'Asset count'], 'AC') },

  history({ on }) {
    // Every item is marked NORMAL first, as finish refuses a count with pending items; the
    // forklift's finding then replaces its first one.
    on(-180, 'book', 'yuhong', (by) => {
      const check = start(by, { checkDate: day(), location: null, remark: '半年度全面盘点' })
      for (const item of check.items) mark(by, item, { result: 'NORMAL' })
      const forklift = check.items.find(({ assetName }) => assetName === '电动叉车')!
      mark(by, forklift, { result: 'MOVED', actualDeptId: 10, actualUserId: 15, actualLocation: '成品仓' })
      addGain(by, check, { name: '手动液压车', location: '成品仓', remark: '供应商赠送' })
      finish(by, check)
    })
    on(-1, 'book', 'accountant', (by) => {
      const check = start(by, { checkDate: day(), location: null, remark: '例行盘点' })
      // At most four items are marked and finish isn't called, so this count stays CHECKING.
      for (const item of check.items.slice(0, 4)) mark(by, item, { result: 'NORMAL' })
    })
  },

  routes({ db, post, put, del, resource }) {
    // The routes that edit or finish a count fetch it through here, so a finished one is refused
    // before anything changes.
    const open = (id: number) => expectOpen(db(assetChecks).get(id))
    resource('/fin/asset-check', assetChecks, {
      only: ['list', 'get', 'remove'],
      perms: 'fin:assetCheck',
      show,
      detail: ({ items }) => ({ items }),
      removing: expectOpen,
    })
    post<number, AssetCheckPayload>('/fin/asset-check', (call) => start(call, call.body).id, {
      perm: 'fin:assetCheck:add',
    })
    put<void, AssetCheckFinding>(
      '/fin/asset-check/:id/items/:itemId',
      (call) => {
        // Requiring an assetId keeps gains out: they have no book record to compare with and can't
        // be marked.
        const item = open(call.id).items.find(
          ({ id, assetId }) => assetId && id === Number(call.params.itemId),
        )
        if (!item) throw new NotFound()
        mark(call, item, call.body)
      },
      editing,
    )
    post<void, AssetGainPayload>(
      '/fin/asset-check/:id/gains',
      (call) => addGain(call, open(call.id), call.body),
      editing,
    )
    del(
      '/fin/asset-check/:id/gains/:itemId',
      ({ id, params }) => {
        const check = open(id)
        // Items with an assetId are kept whatever id was asked for, so only gains can be taken
        // out. An unknown id changes nothing.
        check.items = check.items.filter((item) => item.assetId || item.id !== Number(params.itemId))
      },
      editing,
    )
    post<number>('/fin/asset-check/:id/finish', (call) => finish(call, open(call.id)), editing)
  },
})

function show({ items, ...check }: StoredCheck): AssetCheck {
  const count = (wanted: string) => items.filter(({ result }) => result === wanted).length
  return {
    ...check,
    total: items.length,
    checked: items.length - count('PENDING'),
    movedCount: count('MOVED'),
    lossCount: count('LOSS'),
    gainCount: count('GAIN'),
  }
}

function expectOpen(check: StoredCheck): StoredCheck {
  if (check.status === 'DONE') throw new Refusal('盘点已完成', 'The count is finished')
  return check
}

/**
 * A scope without department or location isn't narrowed by it. Location matches on any part of the
 * text, and an asset without a location never matches a given one.
 */
const assetsIn = (db: Database, { deptId, location }: AssetCheckPayload) =>
  db(assets).rows.filter(
    (asset) =>
      !isDisposed(db, asset) &&
      (!deptId || isWithinDept(db, asset.deptId, deptId)) &&
      (!location || asset.location?.includes(location)),
  )

function start(by: Actor, scope: AssetCheckPayload): StoredCheck {
  const { db } = by
  const { checkDate, location, remark } = scope
  if (!isDate(checkDate)) throw new Refusal('盘点日期无效', 'The count date is not valid')
  // The book values are copied, so the count still shows what was expected after finish has moved
  // the asset. Item ids run from 1 within each count.
  const items = assetsIn(db, scope).map((asset, index) => ({
    id: index + 1,
    assetId: asset.id,
    assetCode: asset.code,
    assetName: asset.name,
    model: asset.model,
    bookDeptId: asset.deptId,
    bookDeptName: deptName(db, asset.deptId),
    bookUserId: asset.custodianId,
    bookUserName: userName(db, asset.custodianId) || null,
    bookLocation: asset.location,
    result: 'PENDING' as const,
  }))
  // Refused before nextNo is called, so an empty scope takes no number.
  if (!items.length) throw new Refusal('该范围内没有资产', 'There are no assets in this scope')
  return db(assetChecks).insert({
    checkNo: nextNo(db, 'fin_asset_check', checkDate),
    checkDate,
    deptName: deptName(db, scope.deptId),
    location,
    remark,
    status: 'CHECKING',
    items,
    ...madeBy(by),
  })
}

function mark({ db, user }: Actor, item: AssetCheckItem, finding: AssetCheckFinding): void {
  // Absent fields become null, so marking an item again replaces the whole earlier finding: going
  // from MOVED to NORMAL also clears the actual place and user.
  const { result, actualDeptId = null, actualUserId = null, actualLocation = null, remark = null } = finding
  if (!['NORMAL', 'MOVED', 'LOSS'].includes(result))
    throw new Refusal('盘点结果无效', 'The result is not valid')
  Object.assign(item, {
    result,
    actualDeptId,
    actualDeptName: deptName(db, actualDeptId),
    actualUserId,
    actualUserName: userName(db, actualUserId) || null,
    actualLocation,
    remark,
    checkByName: user.nickname,
  })
}

function addGain(
  { user }: Actor,
  { items }: StoredCheck,
  { name, location, remark }: AssetGainPayload,
): void {
  if (!name?.trim()) throw new Refusal('请填写资产名称', 'Enter the name of the asset')
  // Items are only appended or filtered, so the last one has the highest id: after 12 assets the
  // first gain gets 13.
  const id = (items.at(-1)?.id ?? 0) + 1
  items.push({
    id,
    gainName: name,
    result: 'GAIN',
    actualLocation: location,
    remark,
    checkByName: user.nickname,
  })
}

/** Moves what was found elsewhere and disposes of what is lost; answers the number of the latter. */
function finish(by: Actor, check: StoredCheck): number {
  const { db } = by
  // Gains count as checked because their result isn't PENDING. With 10 assets, 7 of them marked,
  // and 1 gain, checked is 8 of 11 and 3 are reported as open.
  const { total, checked } = show(check)
  if (checked < total) {
    throw new Refusal(`还有 ${total - checked} 项资产未盘点`, `Assets not yet counted: ${total - checked}`)
  }
  // The lost assets are all tested before the next loop changes any, so a refusal here leaves the
  // asset book and the count as they were.
  for (const { assetId, result } of check.items) {
    const lost = result === 'LOSS' && db(assets).find(assetId)
    if (lost) expectCharged(db, lost, day())
  }
  let disposed = 0
  for (const { assetId, result, actualDeptId, actualUserId, actualLocation } of check.items) {
    // Gains have no asset to find, and an asset disposed of since the count began needs nothing
    // more; neither adds to the result.
    const asset = db(assets).find(assetId)
    if (!asset || isDisposed(db, asset)) continue
    if (result === 'MOVED') {
      // The finding gives the full destination, so a department or user left null is passed on as
      // null, not filled from the books.
      const to = { deptId: actualDeptId, userId: actualUserId, location: actualLocation || null }
      moveAsset(by, asset, { moveType: 'TRANSFER', moveDate: day(), remark: `盘点 ${check.checkNo}`, ...to })
    } else if (result === 'LOSS') {
      disposeAsset(by, asset, { date: day(), remark: '固定资产盘亏' })
      disposed += 1
    }
  }
  Object.assign(check, { status: 'DONE', finishTime: now(), checkByName: by.user.nickname })
  return disposed
}
