/*
 * Writes, lists and removes follow-ups, the notes on contact with a lead, an opportunity or a
 * customer. Each note stores its target and also the customerId that targetOf finds for it, so a
 * customer's latest follow-up includes those on its opportunities. Other modules use the helpers
 * here to find or remove notes by a predicate, and write through writeFollowup, which also moves a
 * new lead on.
 */
import type { Followup, FollowupPayload } from '../../../src/api/crm/followup.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import type { Database } from '../../state.ts'
import { customers } from '../scm/partners.ts'
import { salesGroup } from './menuGroups.ts'
import { followups, leads, opportunities, type StoredFollowup } from './tables.ts'

type Target = Pick<FollowupPayload, 'targetType' | 'targetId'>

/** A list's filter "only mine", which is sent as false too. */
export const onlyMine =
  <Field extends string>(field: Field) =>
  (row: { [name in Field]?: number | null }, value: string, { user }: Call) =>
    value !== 'true' || row[field] === user.id

/**
 * Notes of the same time are ordered by the higher id, so the latest one is always definite.
 */
const newestFirst = (a: Omit<Followup, 'targetName'>, b: Omit<Followup, 'targetName'>) =>
  b.followTime.localeCompare(a.followTime) || b.id - a.id

/**
 * Answers undefined when no row belongs.
 */
export const latestFollowup = (db: Database, belongs: (row: StoredFollowup) => boolean) =>
  db(followups).rows.filter(belongs).toSorted(newestFirst)[0]

/**
 * Both parts are needed, as ids are counted per table: lead 7 and customer 7 are different
 * targets.
 */
export const isAbout = (targetType: Target['targetType'], targetId: number) => (row: Target) =>
  row.targetType === targetType && row.targetId === targetId

export function removeFollowups(db: Database, belongs: (row: StoredFollowup) => boolean): void {
  db(followups).remove(db(followups).rows.flatMap((row) => (belongs(row) ? row.id : [])))
}

/**
 * All checks and the target lookup come before the insert, so a refused note changes nothing. It
 * reads through by.db; a caller who must limit what the user can reach does so beforehand.
 */
export function writeFollowup(by: Actor, input: Target & Partial<FollowupPayload>): void {
  const { targetType, targetId, method = 'PHONE', content = '', nextTime = null, nextPlan = null } = input
  // An empty text counts as not given, which ?? would let through.
  const followTime = input.followTime || now()
  if (!content.trim()) throw new Refusal('请填写跟进内容', 'Please enter the content')
  // Times compare as text, so both must have the same format. Equal times are refused too.
  if (nextTime && nextTime <= followTime) {
    throw new Refusal('下次跟进时间必须晚于本次跟进时间', 'Next follow-up must be later than this follow-up')
  }
  const { customerId } = targetOf(by.db, input)
  const note = { targetType, targetId, customerId, method, followTime, content, nextTime, nextPlan }
  by.db(followups).insert({ ...note, ...madeBy(by) })

  const lead = targetType === 'LEAD' ? by.db(leads).get(targetId) : undefined
  // Only a new lead moves on; a note on a converted or invalid one leaves its status alone.
  if (lead?.status === 'NEW') lead.status = 'FOLLOWING'
}

/**
 * Finds the target's name and the customer behind it: a customer stands for itself, an opportunity
 * brings its own customerId, and a lead has null until it is converted.
 */
function targetOf(
  db: Database,
  { targetType, targetId }: Target,
): { name: string; customerId: number | null } {
  if (targetType === 'CUSTOMER') return { name: db(customers).get(targetId).name, customerId: targetId }
  if (targetType === 'OPPORTUNITY') return db(opportunities).get(targetId)
  if (targetType !== 'LEAD') throw new Refusal('跟进对象无效', 'There is no such kind of target')
  const { company, customerId = null } = db(leads).get(targetId)
  return { name: company, customerId }
}

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      salesGroup({
        id: 9005,
        name: ['跟进记录', 'Follow-ups'],
        path: 'followup',
        component: 'crm/followup/index',
        icon: 'CommentOutlined',
        perms: 'crm:followup:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:followup:add': ['写跟进', 'Add'],
          'crm:followup:remove': ['删除他人的跟进', 'Delete any'],
        },
      }),
    ],
  },
  routes({ db, post, del, resource }) {
    resource('/crm/followup', followups, {
      only: ['list'],
      perms: { read: ['crm:followup:list', 'crm:customer:list', 'crm:opp:list'], write: 'crm:followup:add' },
      date: 'followTime',
      filters: { mine: onlyMine('createBy') },
      sort: newestFirst,
      // Names are looked up at each reading, so a renamed target appears under its present name.
      show: (row): Followup => ({
        ...row,
        targetName: targetOf(db, row).name,
        customerName: db(customers).find(row.customerId)?.name ?? null,
      }),
    })
    post<void, FollowupPayload>(
      '/crm/followup',
      (call) => {
        // The result is not used. The call is there to fail when the target can't be found through
        // seenBy, before writeFollowup looks it up in the full database.
        targetOf(seenBy(call), call.body)
        writeFollowup(call, call.body)
      },
      { perm: 'crm:followup:add' },
    )
    del('/crm/followup/:id', (call) => {
      const { id, createBy } = seenBy(call)(followups).get(call.id)
      if (createBy !== call.user.id && !call.can('crm:followup:remove')) throw new Forbidden()
      db(followups).remove([id])
    })
  },
})
