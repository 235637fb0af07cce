// Who must punch where, over which network, and with a photo or without.
import type { AttendanceRule, AttendanceRulePayload, MapConfig } from '../../../src/api/hr/clock.ts'
import { Refusal } from '../../answers.ts'
import { moment, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { setting } from '../../settings.ts'
import { defineTable, type Database } from '../../state.ts'
import { employeeRemoving, employees } from './staff.ts'

/**
 * Builds a new object on each call, so the rules below never share an employeeIds or sites array
 * and a change to one list cannot reach another rule.
 */
const unrestricted = () => ({
  isDefault: 0,
  employeeIds: [],
  restDayAllowed: true,
  locationRequired: false,
  maxAccuracyMeters: 100,
  sites: [],
  wifiRequired: false,
  wifiAccessPoints: [],
  faceRequired: false,
  updateTime: moment(-30),
})

export const clockRules = defineTable<AttendanceRule>(() => [
  { ...unrestricted(), name: '通用规则', isDefault: 1, remark: '不限地点，随时可打卡' },
  {
    ...unrestricted(),
    name: '生产车间',
    employeeIds: [27, 28],
    restDayAllowed: false,
    locationRequired: true,
    sites: [
      {
        name: '苏州工厂',
        address: '工业园区星湖街',
        latitude: 31.2989,
        longitude: 120.7312,
        radiusMeters: 300,
      },
    ],
    wifiRequired: true,
    wifiAccessPoints: [{ name: '车间入口', ssid: 'Plant-Floor', bssid: 'a4:5e:60:1c:20:08' }],
    remark: '装配技工在厂区内用 App 打卡',
  },
])

/**
 * A rule that names the employee wins over the default, whatever their order in the table. The `!`
 * relies on a default row existing: save refuses to leave the table without one, and the delete
 * route refuses to remove it.
 */
export function ruleOf(db: Database, employeeId: number): AttendanceRule {
  const { rows } = db(clockRules)
  return (
    rows.find(({ employeeIds }) => employeeIds.includes(employeeId)) ??
    rows.find(({ isDefault }) => isDefault)!
  )
}

/**
 * Serves both create and update. Without an id every row counts as another rule; with one, the
 * rule being saved is left out, so it cannot clash with its own employees. All refusals come
 * before the first write.
 */
function save(db: Database, rule: AttendanceRulePayload, id?: number): number {
  const table = db(clockRules)
  const others = table.rows.filter((each) => each.id !== id)
  if (!rule.name?.trim()) throw new Refusal('请填写规则名称', 'Enter a rule name')
  if ((rule.locationRequired && !rule.sites.length) || (rule.wifiRequired && !rule.wifiAccessPoints.length)) {
    throw new Refusal('请先添加办公地点或热点', 'Add the offices or access points first')
  }
  // An employee may stand in one rule's list only, as ruleOf stops at the first match. While the
  // workshop rule lists 27, saving another rule with 27 is refused.
  for (const employeeId of rule.employeeIds) {
    const { name } = db(employees).get(employeeId)
    const taken = others.find(({ employeeIds }) => employeeIds.includes(employeeId))
    if (taken)
      throw new Refusal(`${name}已绑定规则「${taken.name}」`, `${name} already has the rule "${taken.name}"`)
  }
  // Keeps a single default. Making this rule the default clears the flag on the others; otherwise
  // another rule must already hold it, so the only default cannot simply be switched off.
  if (rule.isDefault) for (const other of others) other.isDefault = 0
  else if (!others.some(({ isDefault }) => isDefault)) {
    throw new Refusal('请先将另一条规则设为默认规则', 'Make another rule the default first')
  }
  // The order of the spread matters: a remark in the payload replaces the null, while updateTime
  // comes last and overrides whatever the payload holds.
  const values = { remark: null, ...rule, updateTime: now() }
  return (id ? table.update(id, values) : table.insert(values)).id
}

export default defineModule({
  name: 'hr',

  listeners: [
    employeeRemoving.listen(({ db }, { id }) => {
      // For an employee no rule names, this is the default rule and the filter changes nothing. A
      // leftover id would matter, because the listing route looks up the name of each listed
      // employee.
      const rule = ruleOf(db, id)
      rule.employeeIds = rule.employeeIds.filter((each) => each !== id)
    }),
  ],

  routes({ db, get, post, put, del }) {
    const path = '/hr/attendance/rules'
    const access = { perm: 'hr:attendance:config' }
    const member = (id: number) => ({ id, name: db(employees).get(id).name })

    get<AttendanceRule[]>(
      path,
      () => db(clockRules).rows.map((rule) => ({ ...rule, employees: rule.employeeIds.map(member) })),
      access,
    )
    post<number, AttendanceRulePayload>(path, ({ body }) => save(db, body), access)
    put<number, AttendanceRulePayload>(`${path}/:id`, ({ body, id }) => save(db, body, id), access)
    del(
      `${path}/:id`,
      ({ id }) => {
        const { isDefault, employeeIds } = db(clockRules).get(id)
        if (isDefault) throw new Refusal('默认规则不能删除', 'The default rule cannot be deleted')
        // Employees still listed would otherwise drop to the default rule without notice.
        if (employeeIds.length)
          throw new Refusal('请先移除所有适用员工', 'Remove all assigned employees first')
        db(clockRules).remove([id])
      },
      access,
    )
    get<MapConfig>(
      '/hr/attendance/map-config',
      () => {
        const webKey = setting(db, 'mapWebKey').trim()
        return { provider: 'TIANDITU', configured: webKey !== '', webKey }
      },
      access,
    )
  },
})
