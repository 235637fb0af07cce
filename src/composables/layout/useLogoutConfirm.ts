import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { modal } from '@/ui'
import { translate } from '@/utils/i18n'

/** Signs out after a question; the login page then starts afresh as a new document. */
export function useLogoutConfirm(): () => void {
  const user = useUserStore()

  async function signOut() {
    if (!(await canLeaveAllForms())) return
    try {
      await user.logout()
    } finally {
      location.assign('/login')
    }
  }

  return () => {
    modal.confirm({
      title: translate('common.action.logout'),
      content: translate('layout.logoutConfirm'),
      okText: translate('layout.logoutOk'),
      onOk: signOut,
    })
  }
}
