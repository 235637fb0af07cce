import { WorkflowRecordAction } from '@/enums'
import { translate } from '@/utils/i18n'

interface RecordStyle {
  key: string
  /** Of the dot in a timeline. */
  dot: string
  /** Of the tag, where it isn't plain. */
  tag?: string
}

const { START, APPROVE, REJECT, TRANSFER, CANCEL, TERMINATE, CC, PENDING } = WorkflowRecordAction

const STYLES: Readonly<Record<string, RecordStyle>> = {
  [START]: { key: 'workflow.record.start', dot: 'blue', tag: 'blue' },
  [APPROVE]: { key: 'common.action.approve', dot: 'green', tag: 'green' },
  [REJECT]: { key: 'common.action.reject', dot: 'red', tag: 'red' },
  [TRANSFER]: { key: 'workflow.action.transfer', dot: 'blue', tag: 'blue' },
  [CANCEL]: { key: 'workflow.action.cancel', dot: 'gray' },
  [TERMINATE]: { key: 'workflow.list.terminate', dot: 'red', tag: 'red' },
  [CC]: { key: 'workflow.record.cc', dot: 'purple', tag: 'purple' },
  [PENDING]: { key: 'workflow.record.pending', dot: 'orange', tag: 'orange' },
}

/** How a step of an approval is named and coloured; an unknown one shows its code. */
export function recordLook(action: string): { label: string; dot: string; tag?: string } {
  const style = Object.hasOwn(STYLES, action) ? STYLES[action] : undefined
  return style
    ? { label: translate(style.key), dot: style.dot, tag: style.tag }
    : { label: action, dot: 'gray' }
}
