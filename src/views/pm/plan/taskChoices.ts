/*
 * Decides what the form of a project task offers: possible parents as a tree, possible
 * predecessors as a flat list, and whether progress can be edited. Progress needs an active
 * project and a task without children, and then either the right to plan or being the assignee.
 */
import type { Project } from '@/api/pm/project'
import type { ProjectTask } from '@/api/pm/task'
import { ProjectStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { flattenTree } from '@/utils/pm/planning'

/**
 * A task without children gets an empty list, so the tree has the same shape at each level.
 */
interface ParentChoice {
  value: number
  title: string
  children: ParentChoice[]
}

/** Without the task and all below it, so that it can't be moved under itself. */
export const parentChoices = (tasks: ProjectTask[], editedId?: number): ParentChoice[] =>
  tasks
    .filter(({ id }) => id !== editedId)
    .map(({ id, name, children }) => ({
      value: id,
      title: name,
      children: parentChoices(children ?? [], editedId),
    }))

/**
 * Descendants stay in the list. Each level indents the label by one wide space, so a flat list
 * still shows the tree.
 */
export const predecessorChoices = (tasks: ProjectTask[], editedId?: number) =>
  flattenTree(tasks)
    .filter(({ id }) => id !== editedId)
    .map(({ id, name, planEnd, level }) => ({
      value: id,
      label: '\u3000'.repeat(level) + translate('pm.plan.predecessorLabel', { name, date: planEnd }),
    }))

/** A parent's progress is rolled up. */
export const mayEditProgress = (
  { status }: Pick<Project, 'status'>,
  { children, assigneeId }: ProjectTask,
  user: { id?: number | null; plans: boolean },
) =>
  status === ProjectStatus.ACTIVE &&
  !children?.length &&
  (user.plans || (!!assigneeId && assigneeId === user.id))
