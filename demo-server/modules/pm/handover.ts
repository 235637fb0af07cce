/*
 * Moves a person's project work to someone else when the workHandedOver signal fires. The listener
 * visits each project that isn't CLOSED; within it, unfinished tasks change hands first, then the
 * leaver's membership ends, and last the successor is seated and takes over the management if the
 * leaver had it. The rows are changed in place, so nothing is written back.
 */
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { workHandedOver } from '../hr/staff.ts'
import { members, ofProject, projects, projectTasks, type StoredProject } from './projectBook.ts'

/** Without a successor the tasks are nobody's, and the manager stays named until the project gets another. */
function handOver(db: Database, project: StoredProject, fromUserId: number, toUserId: number | null): void {
  const manages = project.managerId === fromUserId
  // Collected before the loop reassigns them, so tasks.length still tells below whether the
  // successor got any work.
  const tasks = ofProject(db(projectTasks), project.id).filter(
    ({ assigneeId, progress }) => assigneeId === fromUserId && progress < 100,
  )
  const seatOf = (id: number) => ofProject(db(members), project.id).find(({ userId }) => userId === id)
  const leaver = seatOf(fromUserId)

  for (const task of tasks) task.assigneeId = toUserId
  // A leave date already past stays as it is; an open or later one becomes today.
  if (leaver && (!leaver.leaveDate || leaver.leaveDate > day())) leaver.leaveDate = day()
  if (!toUserId || !(manages || tasks.length)) return

  // Only a member can report hours.
  const terms = { role: leaver?.role ?? 'ENGINEER', allocation: leaver?.allocation ?? 30, costRate: null }
  const successor =
    seatOf(toUserId) ??
    db(members).insert({
      ...terms,
      projectId: project.id,
      userId: toUserId,
      joinDate: day(),
      leaveDate: null,
    })
  // Brings back a successor who had left the project; a row just inserted holds null already.
  successor.leaveDate = null
  if (manages) {
    project.managerId = toUserId
    successor.role = 'MANAGER'
  }
}

export default defineModule({
  name: 'pm',
  listeners: [
    workHandedOver.listen(({ db }, { fromUserId, toUserId }) => {
      for (const project of db(projects).rows) {
        if (project.status !== 'CLOSED') handOver(db, project, fromUserId, toUserId)
      }
    }),
  ],
})
