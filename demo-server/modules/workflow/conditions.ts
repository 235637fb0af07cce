import type { ConditionRule, FlowBranch, FlowNode } from '../../../src/api/workflow/model.ts'
import type { Fields } from '../../module.ts'

/** The way that a request with these values takes: the first whose conditions hold, else the default one. */
export function chooseBranch(node: FlowNode, values: Fields): FlowBranch | undefined {
  const branches = node.branches ?? []
  return (
    branches.find((branch) => !branch.defaultBranch && holds(branch, values)) ??
    branches.find((branch) => branch.defaultBranch)
  )
}

/** One of the groups holds when all its rules do. */
const holds = ({ conditions }: FlowBranch, values: Fields) =>
  conditions.some((rules) => rules.length > 0 && rules.every((rule) => isMet(rule, values)))

function isMet({ field = '', operator, value }: ConditionRule, values: Fields): boolean {
  const wanted = String(value ?? '').trim()
  if (!field || !wanted) return false
  const actual = String((Object.hasOwn(values, field) ? values[field] : null) ?? '').trim()
  const among = () => wanted.split(/[,，]/).some((each) => compare(actual, each.trim()) === 0)
  // Whatever was left empty differs from any value, and that is all there is to say of it.
  if (!actual) return operator === 'NE'
  switch (operator) {
    case 'EQ':
      return compare(actual, wanted) === 0
    case 'NE':
      return compare(actual, wanted) !== 0
    case 'GT':
      return compare(actual, wanted) > 0
    case 'GE':
      return compare(actual, wanted) >= 0
    case 'LT':
      return compare(actual, wanted) < 0
    case 'LE':
      return compare(actual, wanted) <= 0
    case 'IN':
      return among()
    case 'CONTAINS':
      return actual.includes(wanted)
    default:
      return false
  }
}

/** Numbers by their value, so that 1000 equals 1000.00; dates and other texts letter by letter. */
function compare(a: string, b: string): number {
  const [left, right] = [Number(a), Number(b)]
  if (a && b && !Number.isNaN(left) && !Number.isNaN(right)) return left - right
  return a === b ? 0 : a < b ? -1 : 1
}
