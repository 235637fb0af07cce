/*
 * Builds the quality entries of the dashboard's to-do list from the quality tables, the pending
 * stock holds and the inspections that `inspectionsDue` finds. Each entry depends on the caller's
 * permissions.
 */
import { holds } from '../../books/stockTables.ts'
import { defineModule, type DashboardTodo } from '../../module.ts'
import { inspectionsDue } from './gates.ts'
import { capas, claims, inspections, ncrs } from './tables.ts'

export default defineModule({
  name: 'qms',
  dashboard({ db, can, say }) {
    const todos: DashboardTodo[] = []
    // Turns the rows of one status into a single entry with their number. A count of zero adds
    // nothing, and the link carries the same status that was counted.
    function add(perm: string, title: string, page: string, status: string, rows: { status: string }[]) {
      const count = rows.filter((row) => row.status === status).length
      if (!count || !can(perm)) return
      const level = page === 'ncr' || page === 'capa' ? 'warning' : 'normal'
      todos.push({
        module: say('质量', 'Quality'),
        title,
        count,
        level,
        link: `/qms/${page}?status=${status}`,
      })
    }
    const held = db(holds).rows.filter(({ status }) => status === 'PENDING')
    // The entry asks for an inspection but links to the list of holds, so the caller needs the
    // permissions for both.
    if (held.length && can('mes:qc:add') && can('wms:hold:list')) {
      todos.push({
        module: say('质量', 'Quality'),
        title: say('待检验的来料', 'Incoming goods to inspect'),
        count: held.length,
        level: 'normal',
        link: '/wms/hold?status=PENDING',
      })
    }
    // This adds one entry per due inspection, and `count` is the quantity to inspect, not a number
    // of records.
    for (const { order, op, qty } of can('mes:qc:add') ? inspectionsDue(db) : []) {
      todos.push({
        module: say('质量', 'Quality'),
        title: op
          ? say(`${order.woNo} 待首件检验：${op.name}`, `First article: ${order.woNo}, ${op.name}`)
          : say(`${order.woNo} 待成品检验`, `Final inspection: ${order.woNo}`),
        count: qty,
        level: 'normal',
        link: `/qms/inspection?woNo=${order.woNo}&qty=${qty}${op ? `&woOpId=${op.id}` : ''}`,
      })
    }
    add(
      'mes:qc:edit',
      say('待确认的检验单', 'Inspections to confirm'),
      'inspection',
      'DRAFT',
      db(inspections).rows,
    )
    add('qms:ncr:edit', say('待评审的不合格品', 'Nonconformances to review'), 'ncr', 'OPEN', db(ncrs).rows)
    add('qms:capa:edit', say('待完成的 8D', '8Ds to complete'), 'capa', 'OPEN', db(capas).rows)
    // The same table is counted twice, because completing and verifying need different
    // permissions.
    add('qms:capa:verify', say('待验证的 8D', '8Ds to verify'), 'capa', 'VERIFYING', db(capas).rows)
    add('qms:claim:confirm', say('待确认的索赔', 'Claims to confirm'), 'claim', 'DRAFT', db(claims).rows)
    return { todos }
  },
})
