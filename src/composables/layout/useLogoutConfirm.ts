/*
 * Builds the sign-out action: it looks for unsent chat texts, words the question accordingly, and
 * signs out only when that is confirmed.
 */
import { canLeaveWindow } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { modal } from '@/ui'
import { hasChatDrafts } from '@/utils/chat/storedDrafts'
import { hasUnsentMessages } from '@/utils/chat/storedMessages'
import { translate } from '@/utils/i18n'
import { leaveUnasked } from '@/utils/ongoing'

/** Signs out after a question; the login page then starts afresh as a new document. */
export function useLogoutConfirm(): () => void {
  const user = useUserStore()

  async function signOut() {
    if (!(await canLeaveWindow())) return
    try {
      await user.logout()
    } finally {
      // Runs even when the sign-out request fails, so the user still reaches the login page.
      leaveUnasked(() => location.assign('/login'))
    }
  }

  return async () => {
    // A failed look-up counts as nothing unsent, so the question still appears.
    const isUnsent = hasChatDrafts() || (await hasUnsentMessages(user.user!.id).catch(() => false))
    modal.confirm({
      title: translate('common.action.logout'),
      content: translate(isUnsent ? 'layout.logoutDrafts' : 'layout.logoutConfirm'),
      okText: translate('layout.logoutOk'),
      onOk: signOut,
    })
  }
}
