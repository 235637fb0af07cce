// Engineering changes. Each has a copy of its source version, which stays disabled until the change takes effect.
import type { ChangeAction, Ecn, EcnDiff, EcnPayload } from '../../../src/api/mes/plm.ts'
import type { EcnStatus } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { materialByCode } from '../scm/pricing.ts'
import { materialNames } from '../wms/stockNames.ts'
import { standIn } from '../workflow/approvers.ts'
import { approver, flow, user } from '../workflow/design.ts'
import { approveFully, listed, startApproval } from '../workflow/start.ts'
import { boms, checkVersion, defaultBomOf, makeDefault, type StoredBom } from './bomBook.ts'
import { engineeringGroup } from './menuGroups.ts'
import { workCenters } from './plant.ts'
import { editWorkOrder, isInProgress, woEnded, workOrders } from './workOrderBook.ts'

/**
 * These values are worked out from other tables when a change is shown, so a stored row cannot
 * disagree with the versions or the material it points to.
 */
type Derived = 'materialCode' | 'materialName' | 'fromVersion' | 'toVersion' | 'flowInstanceId'

/**
 * In the table the approval instance is a number or null; `show` turns it into the string that the
 * client type expects.
 */
interface StoredEcn extends Omit<Ecn, Derived> {
  toBomId: number
  flowInstanceId: number | null
}

export const ecns = defineTable<StoredEcn>()

/**
 * DRAFT, APPROVING and APPROVED all count as under way. Once a change is EFFECTIVE or CANCELLED,
 * the product is free for the next one.
 */
const isUnderWay = ({ status }: StoredEcn) => status !== 'EFFECTIVE' && status !== 'CANCELLED'

/** The change under way whose new version this is. */
export const changeMaking = (db: Database, { id }: StoredBom): StoredEcn | undefined =>
  db(ecns).rows.find((ecn) => ecn.toBomId === id && isUnderWay(ecn))

/** The change under way that will replace this version. */
export const changeReplacing = (db: Database, { id }: StoredBom): StoredEcn | undefined =>
  db(ecns).rows.find((ecn) => ecn.fromBomId === id && isUnderWay(ecn))

/**
 * Builds the client's view of a row. The optional call together with `?? null` keeps a change
 * without an approval at null instead of undefined.
 */
const show = (db: Database, ecn: StoredEcn): Ecn => ({
  ...ecn,
  ...materialNames(db, ecn.materialId),
  fromVersion: db(boms).get(ecn.fromBomId).version,
  toVersion: db(boms).get(ecn.toBomId).version,
  flowInstanceId: ecn.flowInstanceId?.toString() ?? null,
})

/**
 * Checks and picks the fields that may still change after drafting; both creating and editing go
 * through it. Title, reason and a valid date are required, the description is not.
 */
function termsOf({ title, reason, description, effectiveDate, syncDraftWo }: EcnPayload) {
  if (!title?.trim() || !reason || !isDate(effectiveDate)) {
    throw new Refusal('请填写主题、原因和生效日期', 'Enter the title, the reason and the effective date')
  }
  // The flag is stored as 1 or 0, so a value left out becomes 0 and draft work orders keep their
  // version.
  return { title, reason, description, effectiveDate, syncDraftWo: syncDraftWo ? 1 : 0 }
}

/**
 * Inserts two rows: a copy of the source version, which takes the edits, and the change that links
 * the two by `fromBomId` and `toBomId`.
 */
function draft(by: Actor, input: EcnPayload): StoredEcn {
  const { db } = by
  // The id is split off so that the copy does not carry the id of its source.
  const { id: fromBomId, ...source } = db(boms).get(input.fromBomId)
  // A product has at most one change under way. Two at once would both start from the same
  // version, and the later one would drop the edits of the earlier.
  const rival = db(ecns).rows.find((ecn) => ecn.materialId === source.materialId && isUnderWay(ecn))?.ecnNo
  if (rival)
    throw new Refusal(`该产品的变更 ${rival} 尚未结束`, `Change ${rival} of this product is still under way`)
  const version = checkVersion(db, source.materialId, input.newVersion)
  // The deep clone gives the copy its own `items` and `ops` arrays; with a shallow one, editing
  // the new version would also alter the version in use. Status 0 and `isDefault` 0 hold until
  // `effect` changes them.
  const target = db(boms).insert({
    ...structuredClone(source),
    version,
    isDefault: 0,
    status: 0,
    updateTime: now(),
  })
  // The null fields are filled in later: `approveTime` on approval, `effectTime` and `resultNote`
  // by `effect`.
  return db(ecns).insert({
    ...termsOf(input),
    ecnNo: nextNo(db, 'mes_ecn'),
    materialId: source.materialId,
    fromBomId,
    toBomId: target.id,
    status: 'DRAFT',
    approveTime: null,
    effectTime: null,
    resultNote: null,
    flowInstanceId: null,
    ...madeBy(by),
  })
}

/**
 * Guards the status steps. It returns the same row, so callers can check and use it in one
 * expression, and nothing is written when it throws.
 */
function expect(ecn: StoredEcn, status: EcnStatus): StoredEcn {
  if (ecn.status === status) return ecn
  throw new Refusal(`${ecn.ecnNo} 当前状态不能执行此操作`, `The status of ${ecn.ecnNo} does not allow this`)
}

/**
 * Returns true if the change went to approval, and false if it was approved on the spot.
 */
function submit({ db, user: { id: userId } }: Actor, ecn: StoredEcn): boolean {
  const { items, ops } = diffOf(db, expect(ecn, 'DRAFT'))
  // A change needs at least one differing material or operation line; a fresh copy has none and is
  // refused.
  if (!items.length && !ops.length)
    throw new Refusal(
      '新版本与原版本相同，请先修改新版本',
      'Both versions are the same: edit the new one first',
    )
  // Shared by both ways to approval: the end of the flow, and the direct case where none was
  // started.
  const approve = () => Object.assign(ecn, { status: 'APPROVED', approveTime: now() })
  const isSent = startApproval(db, {
    kind: 'mes_ecn',
    record: ecn,
    documentNo: ecn.ecnNo,
    link: `/mes/ecn?id=${ecn.id}`,
    userId,
    details: [
      listed([
        ...items.map(textOf),
        ...ops.map(({ seq, oldName, newName }) => `工序 ${seq}：${oldName ?? '无'} → ${newName ?? '无'}`),
      ]),
    ],
    // Runs when the approval ends. Any outcome but APPROVED puts the change back to DRAFT, where
    // it can be edited, submitted again or deleted.
    ended: ({ status }) => (status === 'APPROVED' ? approve() : (ecn.status = 'DRAFT')),
  })
  // Without an approval nothing would call `ended`, so the change has to be approved here.
  if (!isSent) approve()
  return isSent
}

/**
 * `??` replaces only an absent quantity, so a real 0 is still printed. A part added with quantity
 * 1 reads 用量 无 → 1.
 */
const textOf = ({ materialCode, materialName, oldQty, newQty }: EcnDiff['items'][number]): string =>
  `${materialCode} ${materialName}：用量 ${oldQty ?? '无'} → ${newQty ?? '无'}`

/**
 * Identifies one message by change and work order. `tellMakers` sends with it and the `woEnded`
 * listener settles with it, so both must build the same string.
 */
const matterOf = (ecnNo: string, woNo: string) => `${ecnNo} ${woNo}`

/** Orders in progress are made as they were begun: whoever made them knows whether the new part should go into them. */
function tellMakers({ db }: Actor, { ecnNo, fromBomId }: StoredEcn, content: string): string[] {
  // Only orders built on the replaced version are concerned. Their numbers are returned for the
  // result note.
  const running = db(workOrders).rows.filter((order) => isInProgress(order) && order.bomId === fromBomId)
  for (const { id, woNo, createBy, bomVersion } of running) {
    notify(db, [standIn(db, createBy)?.id ?? createBy], {
      category: 'REMIND',
      title: `工程变更 ${ecnNo} 已生效，工单 ${woNo} 仍按 ${bomVersion} 用料`,
      content,
      link: `/mes/wo?id=${id}`,
      matter: matterOf(ecnNo, woNo),
    })
  }
  return running.map(({ woNo }) => woNo)
}

/**
 * Puts an approved change into effect: enable the new version, hand over the default, move draft
 * orders, warn the makers of running ones, and close the change last.
 */
function effect(by: Actor, ecn: StoredEcn): void {
  const { db } = by
  // `expect` runs while the arguments are evaluated, so a change in the wrong status is refused
  // before the version is enabled.
  const target = db(boms).update(expect(ecn, 'APPROVED').toBomId, { status: 1, updateTime: now() })
  // Asked now and not at drafting: if another version has become the default in the meantime, it
  // stays the default.
  if (db(boms).get(ecn.fromBomId).isDefault) makeDefault(db, target)
  // Empty when the change does not sync draft orders. The list is complete before the loop edits
  // `bomId`, the very field it selects by.
  const drafts = db(workOrders).rows.filter(
    ({ status, bomId }) => ecn.syncDraftWo && status === 'DRAFT' && bomId === ecn.fromBomId,
  )
  for (const order of drafts) editWorkOrder(by, order, { ...order, bomId: target.id })
  const { items } = diffOf(db, ecn)
  // Makers are told about changed materials only. If just operations differ, no message is sent
  // and the note names no running orders.
  const running = items.length ? tellMakers(by, ecn, items.map(textOf).join('；')) : []
  const notes = [
    `已启用 ${target.version}`,
    drafts.length && `同步草稿工单 ${drafts.length} 张`,
    running.length && `在制工单 ${running.join('、')} 仍按原版本用料`,
  ]
  // A count of 0 makes its note 0, which the filter drops. With no orders touched, only the note
  // on the enabled version remains.
  const resultNote = notes.filter(Boolean).join('，')
  Object.assign(ecn, { status: 'EFFECTIVE', effectTime: now(), resultNote })
}

/** The lines that differ, each field once as `old…` and once as `new…`. */
function compare<Line>(sides: Line[][], keyOf: (line: Line) => number, fieldsOf: (line: Line) => object) {
  // Collects the keys of both sides once, old side first, so added lines come after those already
  // in the old version.
  return [...new Set(sides.flat().map(keyOf))].flatMap((key) => {
    // Takes the first line with this key on each side; `old` or `next` is undefined where a side
    // has none.
    const [old, next] = sides.map((lines) => lines.filter((line) => keyOf(line) === key).map(fieldsOf)[0])
    // Comparing the text works because `fieldsOf` writes its fields in the same order for both
    // sides.
    if (JSON.stringify(old) === JSON.stringify(next)) return []
    // No old line means ADDED and no new line REMOVED; a key on both sides that got this far is
    // CHANGED.
    const action: ChangeAction = !old ? 'ADDED' : next ? 'CHANGED' : 'REMOVED'
    // Qty becomes oldQty and newQty, which is why the field names start with a capital. The empty
    // default lets an absent side add no fields at all.
    const prefixed = (prefix: string, fields = {}) =>
      Object.entries(fields).map(([name, value]) => [prefix + name, value] as const)
    return { key, action, ...Object.fromEntries([...prefixed('old', old), ...prefixed('new', next)]) }
  })
}

/**
 * The order of the two ids matters, since `compare` takes the first side as old and the second as
 * new.
 */
function diffOf(db: Database, { fromBomId, toBomId }: StoredEcn): EcnDiff {
  const versions = [fromBomId, toBomId].map((id) => db(boms).get(id))
  // Lines are matched by material, so swapping one part for another shows as one REMOVED and one
  // ADDED line.
  const items = compare(
    versions.map((bom) => bom.items),
    (item) => item.materialId,
    (item) => ({ Qty: item.qty, LossRate: item.lossRate, RefDes: item.refDes }),
  )
  // Operations are matched by `seq`: a new name under the same number is CHANGED, while a
  // renumbered operation is REMOVED and ADDED.
  const ops = compare(
    versions.map((bom) => bom.ops),
    (op) => op.seq,
    (op) => ({
      Name: op.name,
      WorkCenter: db(workCenters).find(op.workCenterId)?.name,
      StdHours: op.stdHours,
      PieceRate: op.pieceRate,
      FirstArticle: op.firstArticle,
    }),
  )
  return {
    items: items.map(({ key, ...change }) => ({ ...change, materialId: key, ...materialNames(db, key) })),
    ops: ops.map(({ key, ...change }) => ({ ...change, seq: key })),
  }
}

/**
 * `reaches` is the status at which each sample change stops.
 */
const SEEDS: [
  daysAgo: number,
  code: string,
  reason: string,
  title: string,
  part: string,
  reaches: EcnStatus,
][] = [
  [45, 'VAC-050', 'QUALITY', '增加密封圈，解决阀体渗水', 'SEA-004', 'EFFECTIVE'],
  [6, 'MTR-310', 'CUSTOMER', '随机附带导轨支架', 'BRK-002', 'APPROVED'],
  [2, 'HMI-070', 'QUALITY', '包装增加珍珠棉内衬', 'FOM-001', 'APPROVING'],
  [1, 'GTW-500', 'DESIGN', '增加时钟电池', 'BAT-001', 'DRAFT'],
]

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      engineeringGroup({
        id: 6002,
        name: ['工程变更', 'Engineering Changes'],
        path: 'ecn',
        component: 'mes/ecn/index',
        icon: 'ForkOutlined',
        perms: 'mes:ecn:list',
        roles: ['planner'],
        buttons: {
          'mes:ecn:add': ['发起变更', 'Start changes'],
          'mes:ecn:edit': ['修改变更', 'Edit changes'],
          'mes:ecn:remove': ['删除变更', 'Delete changes'],
          'mes:ecn:approve': ['提交、生效与取消', 'Submit, put into effect and cancel'],
        },
      }),
    ],
  },
  listeners: [
    woEnded.listen(({ db }, { woNo }) => {
      // The ended order does not say which changes warned its maker, so the key is tried with each
      // change.
      for (const { ecnNo } of db(ecns).rows) settleMessages(db, matterOf(ecnNo, woNo))
    }),
  ],
  codeRules: { mes_ecn: codeRule(['工程变更单', 'Engineering change'], 'ECN') },
  records: { mes_ecn: ['/mes/ecn', 'mes:ecn:edit'] },
  processes: [
    {
      key: 'mes_ecn',
      name: '工程变更审批',
      category: 'PRODUCTION',
      icon: 'ForkOutlined',
      document: '工程变更单',
      perm: 'mes:ecn:list',
      variables: [
        { field: 'title', label: '变更主题', type: 'INPUT' },
        { field: 'reason', label: '变更原因', type: 'SELECT', dictType: 'mes_ecn_reason' },
        { field: 'effectiveDate', label: '生效日期', type: 'DATE' },
        { field: 'description', label: '变更说明', type: 'TEXTAREA' },
      ],
      flow: flow(approver('生产负责人审批', user('zhengkai'))),
    },
  ],

  history({ db, on }) {
    for (const [daysAgo, code, reason, title, part, reaches] of SEEDS) {
      on(-daysAgo, 'plan', 'planner', (by) => {
        const fromBomId = defaultBomOf(db, materialByCode(db, code).id)!.id
        const effectiveDate = day(reaches === 'EFFECTIVE' ? 0 : 10)
        const description = '在制品按原版本做完，新工单使用新版本。'
        const ecn = draft(by, {
          title,
          fromBomId,
          newVersion: 'V1.1',
          reason,
          description,
          effectiveDate,
          syncDraftWo: true,
        })
        // The copy is edited in place before submitting, because `submit` refuses a version equal
        // to its source. The new part and the new hours give one material and one operation
        // difference.
        const { items, ops } = db(boms).get(ecn.toBomId)
        items.push({
          materialId: materialByCode(db, part).id,
          qty: 1,
          lossRate: 0,
          refDes: null,
          remark: null,
        })
        ops[0]!.stdHours = 0.28
        if (reaches !== 'DRAFT') submit(by, ecn)
        if (reaches !== 'APPROVING') approveFully(db, ecn)
        // Has to follow the approval, as `effect` accepts an APPROVED change only.
        if (reaches === 'EFFECTIVE') effect(by, ecn)
      })
    }
  },

  dashboard({ db, can, say }) {
    const count = db(ecns).rows.filter(({ status }) => status === 'APPROVED').length
    // Shown only to users who can put changes into effect, and only when some are waiting.
    if (!count || !can('mes:ecn:approve')) return {}
    const title = say('待生效的工程变更', 'Engineering changes to put into effect')
    return {
      todos: [
        {
          module: say('生产制造', 'Manufacturing'),
          title,
          count,
          level: 'normal',
          link: '/mes/ecn?status=APPROVED',
        },
      ],
    }
  },

  routes({ db, get, post, put, resource }) {
    const ecnOf = (id: number) => db(ecns).get(id)
    const approving = { perm: 'mes:ecn:approve' }
    resource('/mes/ecn', ecns, {
      only: ['list', 'get', 'remove'],
      perms: 'mes:ecn',
      search: ['ecnNo', 'title', 'materialCode', 'materialName'],
      show: (ecn: StoredEcn) => show(db, ecn),
      // Only a draft can be deleted; from submission on, the row is kept.
      removing: (ecn) => expect(ecn, 'DRAFT'),
      // The copied version belongs to its change and goes with it, otherwise a disabled version
      // without a change would stay behind.
      removed: ({ toBomId }) => db(boms).remove([toBomId]),
    })
    get<EcnDiff>('/mes/ecn/:id/diff', ({ id }) => diffOf(db, ecnOf(id)), { perm: 'mes:ecn:list' })
    post<number, EcnPayload>('/mes/ecn', (call) => draft(call, call.body).id, { perm: 'mes:ecn:add' })
    // The source and the version number in the body are ignored, since `termsOf` picks only the
    // terms. Status and terms are both checked before anything is assigned.
    put<void, EcnPayload>(
      '/mes/ecn/:id',
      ({ id, body }) => void Object.assign(expect(ecnOf(id), 'DRAFT'), termsOf(body)),
      {
        perm: 'mes:ecn:edit',
      },
    )
    post<boolean>('/mes/ecn/:id/submit', (call) => submit(call, ecnOf(call.id)), approving)
    post('/mes/ecn/:id/effect', (call) => effect(call, ecnOf(call.id)), approving)
    // Only an APPROVED change can be cancelled. After that it is no longer under way, so a new
    // change of the product can be drafted.
    post(
      '/mes/ecn/:id/cancel',
      ({ id }) => void (expect(ecnOf(id), 'APPROVED').status = 'CANCELLED'),
      approving,
    )
  },
})
