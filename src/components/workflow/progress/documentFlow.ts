/** The lifecycle of one kind of business document. */
export interface DocumentFlowDefinition {
  /** The record field that holds the document's number. */
  number?: string
  /** The dictionary that labels the states. */
  dict?: string
  /** The usual path; it begins with the state in which documents are made. */
  main: string[]
  transitions: DocumentTransition[]
  /** Record fields that tell who brought the document into a state, and when. */
  evidence?: Readonly<Record<string, readonly [actor: string, time: string]>>
  /** The current state, where it isn't simply the record's status. */
  status?: (record: DocumentRecord) => unknown
  /** Message keys of states that the dictionary doesn't label. */
  labels?: Readonly<Record<string, string>>
}

export interface DocumentTransition {
  from: string
  to: string
  /** Named by `workflow.progress.actions`. */
  action: string
  /** An exception: a return, a rejection, a cancellation, an undo. */
  alternate: boolean
}

export type DocumentRecord = Readonly<Record<string, unknown>>

type FlowOptions = Pick<DocumentFlowDefinition, 'evidence' | 'status' | 'labels'>

/** The state of every document whose approval is running. */
export const APPROVING = 'APPROVING'

/** Whether it is a state into which an approval that wasn't given brings the document. */
export const isUnapproved = ({ transitions }: DocumentFlowDefinition, status?: string): boolean =>
  transitions.some(({ from, to, alternate }) => from === APPROVING && to === status && alternate)

/**
 * Transitions are written as they are drawn: `DRAFT -submit-> SENT` is an ordinary one, `SENT ~reject~> DRAFT` an
 * exception. The path is a chain of them; further ones are separated by commas.
 */
export function defineFlow(
  number: string | undefined,
  dict: string | undefined,
  path: string,
  further = '',
  options: FlowOptions = {},
): DocumentFlowDefinition {
  const transitions = [...`${path}, ${further}`.matchAll(/(\w+) ([-~])(\w+)\2> (?=(\w+))/g)].map(
    ([, from, line, action, to]) => ({ from: from!, to: to!, action: action!, alternate: line === '~' }),
  )
  return { number, dict, main: path.split(/ \S+ /), transitions, ...options }
}

/**
 * A document that is approved when a process is published for its kind. The path is the one without approval: its first
 * action is what the document's own button does then.
 */
export function defineApprovalFlow(
  number: string,
  dict: string,
  path: string,
  further = '',
  options: FlowOptions = {},
): DocumentFlowDefinition {
  const [direct, first] = /^(\w+) \S+ \w+/.exec(path)!
  return defineFlow(
    number,
    dict,
    path.replace(/^\w+ \S+/, `${first} -submit-> ${APPROVING} -pass->`),
    `${direct}, ${APPROVING} ~returnDraft~> ${first}, ${further}`,
    options,
  )
}

/** A document that only records what has happened. */
export const defineRecordedFlow = (number: string): DocumentFlowDefinition =>
  defineFlow(number, undefined, 'DONE', '', {
    status: () => 'DONE',
    labels: { DONE: 'workflow.progress.states.RECORDED' },
  })
