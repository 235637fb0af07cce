// Runs requests through the flow of their process.
import type { WorkflowStatus } from '../../../src/enums.ts'
import type { ApprovalRecord, BusinessField } from '../../../src/api/workflow/instance.ts'
import type {
  FlowBranch,
  FlowNode,
  NodeStatusMap,
  ProcessFormField,
} from '../../../src/api/workflow/model.ts'
import { actor, leadsTo, pagesOf, userName, users, type Actor, type User } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import type { Fields } from '../../module.ts'
import { defineTable, keepAllTables, type Database, type Row } from '../../state.ts'
import { administrators, resolveAssignee, standIn, takesPart } from './approvers.ts'
import { chooseBranch } from './conditions.ts'

/**
 * One request on its way through a flow. It stays RUNNING until `finish` sets the status and end
 * time together. The engine changes this row in place, and always inside `step`, so that an error
 * can put the old values back.
 */
export interface Instance extends Row {
  name: string
  processKey: string
  processName: string
  category: string
  documentNo: string
  status: WorkflowStatus
  startUserId: number
  startTime: string
  endTime: string | null
  /** Form and flow in the version that the request runs by. */
  form: ProcessFormField[]
  flow: FlowNode
  formData: Fields
  business: BusinessField[]
  /** Opens it to whoever may read the document; requests of their own have none. */
  perm: string | null
  /** Where the document is open. */
  link?: string
  /** The document, however often it is submitted. */
  matter?: string
  /**
   * Holds ids of nodes and of branches in one map. An id without an entry was not reached, or was
   * still running when the request ended.
   */
  nodeStatus: NodeStatusMap
  /**
   * Only appended to. `finish` reads it from the back to learn who had the last word, so the order
   * of entries matters.
   */
  records: ApprovalRecord[]
  /**
   * Called by `finish` while `step` can still undo the event, so an error thrown here keeps the
   * request from ending.
   */
  ended?: (end: ApprovalEnd, by: Actor) => void
}

/** How a request ended, for the document that was submitted with it. */
export interface ApprovalEnd {
  status: Exclude<WorkflowStatus, 'RUNNING'>
  /** Who had the last word; nobody when no one had to be asked. */
  userId: number | null
  userName: string
  time: string
  comment: string
}

/**
 * One person's turn at one node. Several tasks may share a node, and their row order is the order
 * in which a SEQUENTIAL step asks.
 */
export interface Task extends Row {
  instanceId: number
  nodeId: string
  nodeName: string
  userId: number
  /** WAITING for the approver before; VOID once it has become needless. */
  state: 'WAITING' | 'OPEN' | 'DONE' | 'VOID'
  /**
   * Stays null on tasks that became VOID. A transferred task is DONE with TRANSFER, while a second
   * task at the same node carries the open question.
   */
  action: TaskAction | null
  createTime: string
  endTime: string | null
}

export interface Copy extends Row {
  instanceId: number
  nodeName: string
  userId: number
  createTime: string
}

export type TaskAction = 'APPROVE' | 'REJECT' | 'TRANSFER'

export const instances = defineTable<Instance>()
export const tasks = defineTable<Task>()
export const copies = defineTable<Copy>()

export const tasksOf = (db: Database, { id }: Instance): Task[] =>
  db(tasks).rows.filter((task) => task.instanceId === id)

export const openTasks = (db: Database, instance: Instance): Task[] =>
  tasksOf(db, instance).filter(({ state }) => state === 'OPEN')

type NewInstance = Pick<
  Instance,
  'name' | 'processKey' | 'processName' | 'category' | 'form' | 'flow' | 'startUserId'
> &
  Partial<Instance>

/**
 * Starts a request and runs it as far as it gets without a decision. A flow without approvers is
 * therefore already finished, callback included, when this returns. The spread of `values` comes
 * before the status and the run data, so a caller cannot preset those.
 */
export function beginInstance(db: Database, values: NewInstance, time = now()): Instance {
  const { flow, startUserId } = values
  const instance = db(instances).insert({
    documentNo: '',
    formData: {},
    business: [],
    perm: null,
    ...values,
    status: 'RUNNING',
    startTime: time,
    endTime: null,
    nodeStatus: {},
    records: [],
  })
  // The row has to exist first, because tasks and copies refer to its id. `step` undoes what it
  // did itself but does not remove the instance, so that happens here.
  try {
    step(db, instance, time, (run) => {
      note(run, 'START', flow.name, startUserId)
      leave(run, flow)
    })
  } catch (error) {
    db(instances).remove([instance.id])
    throw error
  }
  return instance
}

/**
 * With OR the first approval settles the node and voids the other tasks. Any other mode waits
 * until no unfinished task is left there. Example: a SEQUENTIAL step with A, B and C has A open
 * and two waiting; A's approval opens B and returns, and only C's approval reaches `leave`.
 */
export function approve(db: Database, task: Task, user: User, comment = '', time = now()): void {
  const instance = claim(db, task, user)
  step(db, instance, time, (run) => {
    // The record has to be written before `leave`, since the request may end in there and `finish`
    // takes the last word from the records.
    note(run, 'APPROVE', task.nodeName, user.id, comment)
    // Closing comes before the search for unfinished tasks, otherwise this task would count as one
    // of them and the step would never be complete.
    close(run, task, 'APPROVE')
    const node = nodeOf(instance, task.nodeId)
    const others = unfinishedAt(db, instance, node)
    if (node.approveMode !== 'OR' && others.length) {
      if (node.approveMode === 'SEQUENTIAL') ask(run, others[0]!)
      return
    }
    for (const other of others) other.state = 'VOID'
    leave(run, node)
  })
}

/**
 * One rejection ends the whole request, whatever the approve mode and even if parallel branches
 * are still being decided. `finish` voids the tasks that are left.
 */
export function reject(db: Database, task: Task, user: User, comment: string, time = now()): void {
  if (!comment) throw new Refusal('请填写拒绝理由', 'Enter a reason for rejection')
  const instance = claim(db, task, user)
  step(db, instance, time, (run) => {
    note(run, 'REJECT', task.nodeName, user.id, comment)
    close(run, task, 'REJECT')
    const node = nodeOf(instance, task.nodeId)
    instance.nodeStatus[node.id] = 'REJECTED'
    // Walks outwards through the enclosing branches, so a rejection two levels deep marks both
    // branches. The nodes that own these branches are still RUNNING, and `finish` drops their
    // entries.
    for (let place = placeOf(instance, node); place; place = placeOf(instance, place.node)) {
      instance.nodeStatus[place.branch.id] = 'REJECTED'
    }
    finish(run, 'REJECTED')
  })
}

export function transfer(
  db: Database,
  task: Task,
  user: User,
  toId: number,
  comment = '',
  time = now(),
): void {
  // The recipient is checked before the task is claimed, so a bad choice is reported first and
  // nothing has changed yet.
  const to = db(users).find(toId)
  if (!takesPart(to)) throw new Refusal('只能转交给在用的员工账号', 'Choose an active employee')
  if (to.id === user.id) throw new Refusal('不能转交给自己', 'You cannot transfer a task to yourself')
  const instance = claim(db, task, user)
  step(db, instance, time, (run) => {
    const text = `转交给${to.nickname}${comment && `：${comment}`}`
    note(run, 'TRANSFER', task.nodeName, user.id, text)
    close(run, task, 'TRANSFER')
    const { nodeId, nodeName } = task
    // The new task opens at once in every mode, SEQUENTIAL too, because it takes the place of one
    // that was open. The node itself stays RUNNING.
    ask(run, addTask(run, { id: nodeId, name: nodeName }, to))
  })
}

/** For an account that has just been closed: what it had to decide about, now or later, is asked of others. */
export function passOnTasks(db: Database, { id }: User, time = now()): void {
  // Each task gets a step of its own, so an error at one request leaves those before it passed on.
  // The filter makes a list beforehand, so tasks created along the way are not visited.
  for (const task of db(tasks).rows.filter((each) => each.userId === id && isUnfinished(each))) {
    step(db, db(instances).get(task.instanceId), time, (run) => passOn(run, task))
  }
}

export function withdraw(db: Database, instance: Instance, user: User, reason = '', time = now()): void {
  // Only the initiator may withdraw, and the reason may be empty. `terminate` requires a reason
  // but does not look at who the user is; its caller has to.
  if (instance.startUserId !== user.id) throw new Forbidden()
  checkRunning(instance)
  stop(db, instance, user, 'CANCEL', reason, time)
}

export function terminate(db: Database, instance: Instance, user: User, reason: string, time = now()): void {
  if (!reason) throw new Refusal('请填写终止原因', 'Enter a reason for termination')
  checkRunning(instance)
  stop(db, instance, user, 'TERMINATE', reason, time)
}

/**
 * What people have agreed to has changed: everybody is asked again, along the way that the conditions give now. Whoever is
 * still asked at the same step keeps the task, which may be on their screen.
 */
export function askAnew(db: Database, instance: Instance, user: User, time = now()): void {
  step(db, instance, time, (run) => {
    // The unfinished tasks are remembered before they are voided, so that `addTask` can give the
    // same id to whoever is asked again at the same node. Approvals already given stay in the
    // records but no longer count, as the flow is entered from its start with an empty status map.
    run.asked = tasksOf(db, instance).filter(isUnfinished)
    for (const task of run.asked) task.state = 'VOID'
    instance.nodeStatus = {}
    note(run, 'START', instance.flow.name, user.id, '内容已修改，重新审批')
    leave(run, instance.flow)
  })
}

function stop(
  db: Database,
  instance: Instance,
  user: User,
  action: 'CANCEL' | 'TERMINATE',
  reason: string,
  time: string,
) {
  step(db, instance, time, (run) => {
    // Read before `finish`, which voids these tasks. Afterwards there would be nobody to tell and
    // no node name to record.
    const open = openTasks(db, instance)
    note(run, action, action === 'CANCEL' ? instance.flow.name : namesOf(open), user.id, reason)
    const verb = action === 'CANCEL' ? '撤回' : '终止'
    tell(
      run,
      open.map(({ userId }) => userId),
      `${instance.name}已${verb}，无需审批`,
      reason,
    )
    finish(run, 'CANCELED')
  })
}

/**
 * Names each step once: three open tasks at one step give one name, two different steps give both,
 * joined by 「、」.
 */
export const namesOf = (open: Task[]): string => [...new Set(open.map(({ nodeName }) => nodeName))].join('、')

function checkRunning({ status }: Instance): void {
  if (status !== 'RUNNING') throw new Refusal('流程已经结束', 'The process has already ended')
}

/** The request of a task that this user may still handle. Whoever comes second learns who was first. */
function claim(db: Database, task: Task, user: User): Instance {
  // A waiting approver is turned away like a stranger, since their turn has not come.
  if (task.userId !== user.id || task.state === 'WAITING') throw new Forbidden()
  const instance = db(instances).get(task.instanceId)
  if (task.state === 'OPEN') return instance
  if (task.state === 'DONE') throw new Refusal('您已处理过该任务', 'You have already handled this task')
  // From here on the task is VOID. After a withdrawal or termination `checkRunning` throws,
  // because the status is no longer RUNNING.
  if (instance.status === 'CANCELED') checkRunning(instance)
  // Looks for the latest decision at the same node, such as the colleague who approved first in an
  // OR step.
  const decision = tasksOf(db, instance).findLast(
    ({ nodeId, action }) => nodeId === task.nodeId && (action === 'APPROVE' || action === 'REJECT'),
  )
  // Nobody decided at this node, for example when a rejection in a parallel branch ended the
  // request.
  if (!decision) throw new Refusal('该任务已不需要处理', 'This task no longer needs handling')
  const name = userName(db, decision.userId)
  throw new Refusal(`该任务已由${name}处理`, `${name} has already handled this task`)
}

/** What follows from one event; it all bears the same time. */
interface Run {
  db: Database
  instance: Instance
  time: string
  /** Sent once everything has worked. */
  messages: (() => void)[]
  /** The tasks that were open before everybody is asked again. */
  asked?: Task[]
}

/** All of it happens or nothing: a document may refuse what its approval would bring about. */
function step(db: Database, instance: Instance, time: string, act: (run: Run) => void): void {
  const { status, endTime, nodeStatus, records, business } = instance
  // Lists and the status map are copied because the step changes them in place. `business` needs
  // no copy, since `finish` replaces the array instead of editing it.
  const before = { status, endTime, nodeStatus: { ...nodeStatus }, records: [...records], business }
  // Keyed by the row objects themselves, so the old values can be written back into them and any
  // task not in the map is known to be new.
  const tasksBefore = new Map(tasksOf(db, instance).map((task) => [task, { ...task }]))
  const copied = db(copies).rows.length
  const run: Run = { db, instance, time, messages: [] }
  try {
    act(run)
  } catch (error) {
    Object.assign(instance, before)
    for (const [task, old] of tasksBefore) Object.assign(task, old)
    const added = tasksOf(db, instance).filter((task) => !tasksBefore.has(task))
    db(tasks).remove(added.map(({ id }) => id))
    db(copies).remove(
      db(copies)
        .rows.slice(copied)
        .map(({ id }) => id),
    )
    throw error
  }
  // Settles the messages of tasks that were open and no longer are, or that changed hands. This
  // has to precede the sending below: a task kept by `askAnew` or handed over by `passOn` has the
  // same link as before, and its new message must not be settled with the old one.
  for (const [task, { state, userId }] of tasksBefore) {
    if (state === 'OPEN' && (task.state !== state || task.userId !== userId)) {
      settleMessages(db, linkTo(task))
    }
  }
  for (const send of run.messages) send()
}

/**
 * Goes on with the next node of a chain. `place` is the branch the chain lies in, so a null node
 * means either that this branch is through or, without a place, that the whole request is
 * approved. `enter` and `leave` call each other until a node has to wait for people.
 */
function enter(run: Run, node: FlowNode | null, place?: Place): void {
  const { db, instance } = run
  const { nodeStatus } = instance
  if (!node) {
    if (place) leaveBranch(run, place)
    else finish(run, 'APPROVED')
    return
  }
  nodeStatus[node.id] = 'RUNNING'
  if (node.type === 'APPROVER') {
    askApprovers(run, node)
  } else if (node.type === 'CC') {
    // Copies ask for no answer, so the flow moves on right after sending them.
    for (const user of resolveAssignee(db, node.assignee, instance.startUserId)) sendCopy(run, node, user)
    leave(run, node)
  } else {
    const branch = chooseBranch(node, valuesOf(instance))
    // A parallel node opens every branch, a condition the chosen one. If there is none to open,
    // the node is passed over.
    const open = node.type === 'PARALLEL' ? (node.branches ?? []) : branch ? [branch] : []
    if (!open.length) leave(run, node)
    // All are marked before the first is entered, since it may be through at once.
    for (const each of open) nodeStatus[each.id] = 'RUNNING'
    for (const each of open) enter(run, each.next, { branch: each, node })
  }
}

/**
 * Looks the place up again from the flow, so `approve` can continue from a node without knowing
 * how deep it lies.
 */
function leave(run: Run, node: FlowNode): void {
  run.instance.nodeStatus[node.id] = 'DONE'
  enter(run, node.next, placeOf(run.instance, node))
}

function leaveBranch(run: Run, { branch, node }: Place): void {
  const { nodeStatus } = run.instance
  nodeStatus[branch.id] = 'DONE'
  // The last running branch takes the flow on. With two parallel branches the first to end finds
  // the other RUNNING and stops here; the second finds none and leaves the node. Branches a
  // condition did not choose have no status and hold nothing up.
  if (!node.branches?.some(({ id }) => nodeStatus[id] === 'RUNNING')) leave(run, node)
}

function askApprovers(run: Run, node: FlowNode): void {
  const { db, instance } = run
  const found = resolveAssignee(db, node.assignee, instance.startUserId)
  // Administrators step in only where the node says TO_ADMIN. If nobody is found even so, the step
  // is approved with a record that has no user.
  const asked =
    found.length || node.emptyAction !== 'TO_ADMIN' ? found : administrators(db, instance.startUserId)
  if (asked.length) return askEach(run, node, asked)
  note(run, 'APPROVE', node.name, null, '没有审批人，自动通过')
  leave(run, node)
}

/** All at once, or one after the other where the step says so. */
function askEach(run: Run, node: FlowNode, people: User[]): void {
  // All tasks are created first, also for a SEQUENTIAL step, where `approve` later finds the next
  // person among those still WAITING.
  const added = people.map((user) => addTask(run, node, user))
  for (const task of node.approveMode === 'SEQUENTIAL' ? added.slice(0, 1) : added) ask(run, task)
}

function addTask(run: Run, node: Pick<FlowNode, 'id' | 'name'>, { id: userId }: User): Task {
  const { db, instance, time, asked } = run
  // Set only during `askAnew`. The old row is removed so that the new one can take over its id,
  // which keeps links to the task valid.
  const before = asked?.find((task) => task.nodeId === node.id && task.userId === userId)
  if (before) db(tasks).remove([before.id])
  return db(tasks).insert({
    ...(before && { id: before.id }),
    instanceId: instance.id,
    nodeId: node.id,
    nodeName: node.name,
    userId,
    state: 'WAITING',
    action: null,
    createTime: time,
    endTime: null,
  })
}

function ask(run: Run, task: Task): void {
  // The creation time becomes the moment the person is asked, not the moment the task was queued.
  Object.assign(task, { state: 'OPEN', createTime: run.time })
  tell(run, [task.userId], `${run.instance.name}待您审批`, `当前节点：${task.nodeName}`, linkTo(task))
}

/**
 * The successor decides, else the others at this step. Without any, the step looks again for whom it addresses, and in the
 * end the administrators are asked: what somebody was to look at never passes by itself.
 */
function passOn(run: Run, task: Task): void {
  const { db, instance } = run
  // Remembered for the successor: someone who takes over a waiting task is not told until
  // `approve` opens it.
  const isAsked = task.state === 'OPEN'
  const successor = standIn(db, task.userId)
  // Nobody takes over the decision about their own request.
  if (successor && successor.id !== instance.startUserId) {
    note(run, 'TRANSFER', task.nodeName, task.userId, `账号已停用，转交给${successor.nickname}`)
    task.userId = successor.id
    if (isAsked) ask(run, task)
    return
  }
  task.state = 'VOID'
  const node = nodeOf(instance, task.nodeId)
  const others = unfinishedAt(db, instance, node)
  // If a colleague is still being asked, the step can go on without this task. If others are only
  // waiting, as in a SEQUENTIAL step, the first of them is asked now.
  if (others.some(({ state }) => state === 'OPEN')) return
  if (others.length) return ask(run, others[0]!)
  // Everybody who ever had a task at this node, the closed account included, so that nobody is
  // asked here a second time.
  const before = tasksOf(db, instance).flatMap(({ nodeId, userId }) => (nodeId === node.id ? userId : []))
  const found = resolveAssignee(db, node.assignee, instance.startUserId).filter(
    ({ id }) => !before.includes(id),
  )
  askEach(run, node, found.length ? found : administrators(db, instance.startUserId))
}

const linkTo = ({ id, instanceId }: Task) => `/workflow/todo?instanceId=${instanceId}&taskId=${id}`

const isUnfinished = ({ state }: Task): boolean => state === 'OPEN' || state === 'WAITING'

const unfinishedAt = (db: Database, instance: Instance, { id }: FlowNode): Task[] =>
  tasksOf(db, instance).filter((task) => task.nodeId === id && isUnfinished(task))

const close = ({ time }: Run, task: Task, action: TaskAction) =>
  Object.assign(task, { state: 'DONE', action, endTime: time })

function sendCopy(run: Run, node: FlowNode, user: User): void {
  const { db, instance, time } = run
  db(copies).insert({ instanceId: instance.id, nodeName: node.name, userId: user.id, createTime: time })
  note(run, 'CC', node.name, user.id)
  tell(run, [user.id], `${instance.name}抄送给您`, '', `/workflow/copied?instanceId=${instance.id}`)
}

const OUTCOMES = { APPROVED: '已通过', REJECTED: '被拒绝', CANCELED: '已终止' }

/**
 * The single way out for every outcome. It voids what is unfinished, fixes the result, tells the
 * initiator and calls back the document.
 */
function finish(run: Run, status: ApprovalEnd['status']): void {
  const { db, instance, time } = run
  for (const task of tasksOf(db, instance)) {
    if (isUnfinished(task)) task.state = 'VOID'
  }
  // What was still RUNNING was never decided, so only DONE and REJECTED remain in the map.
  for (const [id, state] of Object.entries(instance.nodeStatus)) {
    if (state === 'RUNNING') delete instance.nodeStatus[id]
  }
  // What was decided about stays as it was then.
  const business = instance.business.map((field) => ({ ...field }))
  Object.assign(instance, { status, endTime: time, business })
  // Copies sent after the final approval and the start itself are no decisions. A flow that asked
  // nobody leaves no such record, and the user is then null.
  const last = instance.records.findLast(({ action }) => action !== 'CC' && action !== 'START')
  const end = { userId: last?.userId ?? null, userName: last?.userName ?? '', comment: last?.comment ?? '' }
  // Initiators are not told of an end they brought about themselves, such as a withdrawal.
  if (end.userId !== instance.startUserId) {
    const { id, startUserId, matter } = instance
    const approval = `/workflow/mine?chatKind=workflow&chatId=${id}`
    const pages = pagesOf(db, db(users).get(startUserId))
    // The document's link is used only if the initiator's own pages lead there; otherwise the
    // message opens the approval.
    const link = instance.link && leadsTo(pages, instance.link) ? instance.link : approval
    tell(run, [startUserId], `${instance.name}${OUTCOMES[status]}`, end.comment, link, matter)
  }
  // The callback holds its document since the request that submitted it.
  if (instance.ended) keepAllTables(db)
  // Without a deciding user the callback acts as the initiator.
  instance.ended?.({ ...end, status, time }, actor(db, end.userId ?? instance.startUserId))
}

function note(
  { db, instance, time }: Run,
  action: ApprovalRecord['action'],
  nodeName: string,
  userId: number | null,
  comment = '',
): void {
  // The name is stored with the record, so a later change of the account's name does not alter the
  // history.
  const name = userId === null ? '系统' : userName(db, userId)
  instance.records.push({ action, nodeName, userId, userName: name, time, comment })
}

function tell(
  { db, time, messages }: Run,
  to: number[],
  title: string,
  content: string,
  link?: string,
  matter?: string,
) {
  const message = { title, content, link, matter, category: 'APPROVAL', createTime: time } as const
  // Only queued here; `step` sends it after everything has worked, so an undone event notifies
  // nobody.
  messages.push(() => notify(db, to, message))
}

/**
 * Business values come last and win over form data with the same field name.
 */
const valuesOf = ({ formData, business }: Instance): Fields => ({
  ...formData,
  ...Object.fromEntries(business.map(({ field, value }) => [field, value])),
})

/** Where a node stands when it isn't on the main chain: in a branch of another node. */
interface Place {
  branch: FlowBranch
  node: FlowNode
}

/**
 * Depth first: a node, then everything inside its branches, then the node after it. Each comes
 * with its innermost place, which is undefined on the main chain.
 */
export function* nodesOf(first: FlowNode | null, place?: Place): Generator<[FlowNode, Place | undefined]> {
  for (let node = first; node; node = node.next) {
    yield [node, place]
    for (const branch of node.branches ?? []) yield* nodesOf(branch.next, { branch, node })
  }
}

function find({ flow }: Instance, id: string): [FlowNode, Place | undefined] {
  for (const found of nodesOf(flow)) if (found[0].id === id) return found
  // Tasks store only a node id, so ids must be unique within a flow and the instance must keep the
  // flow its tasks were made from.
  throw new Error(`The flow has no node ${id}`)
}

const nodeOf = (instance: Instance, id: string) => find(instance, id)[0]
const placeOf = (instance: Instance, { id }: FlowNode) => find(instance, id)[1]
