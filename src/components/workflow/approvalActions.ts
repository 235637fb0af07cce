/**
 * Describes the dialog of each approval action in one table, so that a single dialog can serve
 * them all. The entries are message keys that still have to be translated, and the `Record` type
 * demands a complete entry for an action that is added to the union. Only `reject` and `terminate`
 * insist on a comment; `approve` and `transfer` are the two that don't count as dangerous.
 */
export type ApprovalAction = 'approve' | 'reject' | 'transfer' | 'cancel' | 'terminate'

interface ActionTexts {
  title: string
  ok: string
  /**
   * For use after the action has succeeded, unlike `title` and `ok`, which name what is about to
   * happen.
   */
  done: string
  label: string
  placeholder?: string
  /** What a missing comment is answered with; without it the comment is optional. */
  required?: string
  danger?: boolean
}

/** Message keys by action. */
export const ACTION_TEXTS: Record<ApprovalAction, ActionTexts> = {
  approve: {
    title: 'common.action.approve',
    ok: 'common.action.approve',
    done: 'workflow.action.approved',
    label: 'workflow.action.comment',
    placeholder: 'workflow.action.optional',
  },
  reject: {
    title: 'common.action.reject',
    ok: 'common.action.reject',
    done: 'workflow.action.rejected',
    label: 'workflow.action.rejectReason',
    placeholder: 'workflow.action.rejectReasonPh',
    required: 'workflow.action.rejectReasonPh',
    danger: true,
  },
  transfer: {
    title: 'workflow.action.transfer',
    ok: 'workflow.action.transfer',
    done: 'workflow.action.transferred',
    label: 'workflow.action.transferNote',
    placeholder: 'workflow.action.optional',
  },
  cancel: {
    title: 'workflow.action.cancelTitle',
    ok: 'workflow.action.cancel',
    done: 'workflow.action.cancelled',
    label: 'workflow.action.cancelReason',
    placeholder: 'workflow.action.cancelPh',
    danger: true,
  },
  terminate: {
    title: 'workflow.list.terminateTitle',
    ok: 'workflow.list.terminate',
    done: 'workflow.list.terminated',
    label: 'workflow.list.terminateReason',
    required: 'workflow.list.terminateReasonRequired',
    danger: true,
  },
}
