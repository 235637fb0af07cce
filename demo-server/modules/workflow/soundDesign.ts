/*
 * Answers with a plain yes or no whether a process design holds together. The flow tree is
 * flattened into a list of nodes, whose ids are checked as a whole and whose contents are checked
 * one by one. Form fields and business variables together make up the names that the conditions of
 * a branch may refer to.
 */
import type {
  BusinessVariable,
  FlowBranch,
  FlowNode,
  ProcessDesign,
  ProcessFormField,
} from '../../../src/api/workflow/model.ts'
import { nodesOf } from './engine.ts'

const ID = /^[A-Za-z]\w{0,63}$/
/**
 * The listed words are barred only as whole names, but `nrOf` and `wf` as beginnings: `task`
 * fails, `taskNo` passes and `wfDate` fails.
 */
const FIELD_KEY = /^(?!(?:initiator|assignee|loopCounter|execution|task)$|nrOf|wf)[A-Za-z]\w{0,31}$/

/** Whether requests can run by a design. What exactly is wrong with one, the designer has told its user before. */
export function isSoundDesign({ form, flow }: ProcessDesign, variables: BusinessVariable[] = []): boolean {
  const nodes = [...nodesOf(flow)].map(([node]) => node)
  // Nodes and branches share one pool of ids, so a branch may not repeat the id of a node either.
  const ids = nodes.flatMap(({ id, branches = [] }) => [id, ...branches.map((branch) => branch.id)])
  const fields = [...form, ...variables].map(({ field }) => field)
  return (
    isSoundForm(form) &&
    flow.type === 'START' &&
    nodes.some(({ type }) => type === 'APPROVER') &&
    ids.every((id) => ID.test(id)) &&
    !hasTwins(ids) &&
    nodes.every((node) => isSoundNode(node, fields))
  )
}

const isSoundForm = (form: ProcessFormField[]) =>
  !hasTwins(form.map(({ field }) => field)) &&
  form.every(
    ({ field, label, type, options }) =>
      FIELD_KEY.test(field) && isFilled(label) && (type !== 'SELECT' || Boolean(options?.length)),
  )

function isSoundNode({ type, name, assignee, branches = [] }: FlowNode, fields: string[]): boolean {
  if (!isFilled(name)) return false
  switch (type) {
    case 'APPROVER':
    case 'CC':
      if (assignee?.type === 'USER' || assignee?.type === 'ROLE') return assignee.ids.length > 0
      return Boolean(assignee?.type)
    case 'PARALLEL':
      return branches.length > 1 && branches.every((branch) => isFilled(branch.name))
    case 'CONDITION':
      return (
        branches.length > 1 &&
        branches.filter(({ defaultBranch }) => defaultBranch).length === 1 &&
        branches.every((branch) => isFilled(branch.name) && canBeTaken(branch, fields))
      )
    default:
      return true
  }
}

/**
 * `every` is true for an empty list, hence the separate length checks. If no fields are known at
 * all, the names in rules go unchecked.
 */
const canBeTaken = ({ defaultBranch, conditions }: FlowBranch, fields: string[]) =>
  defaultBranch ||
  (conditions.length > 0 &&
    conditions.every(
      (rules) =>
        rules.length > 0 &&
        rules.every(
          ({ field, operator, value }) =>
            field && operator && isFilled(value) && (!fields.length || fields.includes(field)),
        ),
    ))

const isFilled = (text: string | undefined) => Boolean(text?.trim())

const hasTwins = (names: string[]) => new Set(names).size < names.length
