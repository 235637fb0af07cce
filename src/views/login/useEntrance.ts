import { useRouter } from 'vue-router'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { inAppPath } from './inAppPath'

/** Leads a user who has just signed in to the wanted page, or to the change of an expired password. */
export function useEntrance(): (passwordExpired: boolean, wanted: unknown) => Promise<void> {
  const router = useRouter()
  return async (passwordExpired, wanted) => {
    if (passwordExpired) {
      message.warning({ content: translate('login.mustChange'), duration: 4 })
      await router.replace({ path: '/profile', query: { tab: 'password' } })
    } else {
      // The page's requests go first.
      setTimeout(() => message.success(translate('login.success')))
      await router.replace(inAppPath(wanted))
    }
  }
}
