/*
 * Holds the rules for a project's status and money: which status changes can be chosen, which cost
 * types remain besides labour, how an index is shown and what the project has cost. The status
 * table is built once at load through transition, while its texts are looked up later.
 */
import { ProjectCostType, ProjectStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, roundTo, toNumber } from '@/utils/number'

export interface ProjectTransition {
  target: ProjectStatus
  readonly label: string
  /** What the confirmation says about the consequences. */
  readonly tip: string
}

const transition = (action: string, target: ProjectStatus): ProjectTransition => ({
  target,
  // A getter, so the text is looked up at each read; a plain property would fix it when the table
  // is built.
  get label() {
    return translate(`pm.status.${action}`)
  },
  get tip() {
    return translate(`pm.status.${action}Tip`)
  },
})

/**
 * The Record type demands an entry for every status; an empty list means that no change is offered
 * from there.
 */
export const projectStatusTransitions: Readonly<Record<ProjectStatus, readonly ProjectTransition[]>> = {
  PLANNING: [transition('start', ProjectStatus.ACTIVE)],
  APPROVING: [],
  ACTIVE: [transition('suspend', ProjectStatus.SUSPENDED), transition('finish', ProjectStatus.FINISHED)],
  SUSPENDED: [transition('resume', ProjectStatus.ACTIVE)],
  FINISHED: [transition('close', ProjectStatus.CLOSED)],
  CLOSED: [],
}

/** Labour cost comes only from approved timesheets. */
export const expenseCostTypes = Object.values(ProjectCostType).filter(
  (type) => type !== ProjectCostType.LABOR,
)

/** For the schedule and cost indexes, which are good from 1 upwards. */
export function performanceIndexTag(value: number | string | null | undefined): {
  text: string
  color?: 'green' | 'red'
} {
  if (value === null || value === undefined) return { text: '-' }
  const index = toNumber(value)
  // The colour follows the unrounded index: 0.996 reads 1.00 but is red.
  return { text: roundTo(index, 2).toFixed(2), color: index >= 1 ? 'green' : 'red' }
}

export function projectActualCost(project: { laborCost?: unknown; expenseCost?: unknown }): number {
  // Both go through toNumber first, since + would join texts instead of adding them.
  return round2(toNumber(project.laborCost) + toNumber(project.expenseCost))
}

/** It still takes tasks and expenses. */
export const isProjectOpen = ({ status }: { status: ProjectStatus }) =>
  status !== ProjectStatus.FINISHED && status !== ProjectStatus.CLOSED
