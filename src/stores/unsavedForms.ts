import { nextTick, type Ref } from 'vue'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { wouldLose } from '@/utils/ongoing'

export interface GuardedForm {
  dirty: Readonly<Ref<boolean>>
  saving: Readonly<Ref<boolean>>
  discard: () => void
}

/** Every form on the page that may hold unsaved changes. */
export const forms = new Set<GuardedForm>()

let answer: Promise<boolean> | undefined
let isDiscarding = false

/** Closes what the user has agreed to lose, such as a page; the form in it needn't ask again. */
export function discarding(close: () => void): void {
  isDiscarding = true
  try {
    close()
  } finally {
    isDiscarding = false
  }
}

/** Asks once, however many callers want to leave at the same time. */
export function confirmDiscard(): Promise<boolean> {
  if (isDiscarding) return Promise.resolve(true)
  answer ??= confirmed({
    title: translate('system.role.discardTitle'),
    content: translate('components.formDrawer.discardContent'),
    okText: translate('common.action.discard'),
    okType: 'danger',
    cancelText: translate('system.role.keepEditing'),
  }).finally(() => {
    answer = undefined
  })
  return answer
}

/** Whether the page may go: every form with changes agrees, and none is saving. */
export const canLeaveAllForms = (): Promise<boolean> => canLeaveForms([...forms])

export async function canLeaveForms(leaving: GuardedForm[]): Promise<boolean> {
  const saving = () => leaving.some((form) => form.saving.value)
  if (saving()) return false
  const dirty = leaving.filter((form) => form.dirty.value)
  if (!dirty.length) return true
  if (!(await confirmDiscard()) || saving()) return false
  discarding(() => dirty.forEach((form) => form.discard()))
  return true
}

/** Whether the window itself may go, as for a sign-out: that ends what a change of pages doesn't, such as a file on its way. */
export async function canLeaveWindow(): Promise<boolean> {
  if (!(await canLeaveAllForms())) return false
  // Discarded forms close first.
  await nextTick()
  const names = wouldLose()
  if (!names) return true
  return confirmed({
    title: translate('layout.leaveOngoing'),
    content: names.length
      ? translate('layout.leaveUnsent', { names: names.join('、') })
      : translate('layout.leaveOngoingContent'),
    okText: translate('layout.leaveAnyway'),
    okType: 'danger',
    cancelText: translate('layout.waitForIt'),
  })
}
