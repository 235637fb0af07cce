/*
 * Loads the platforms of the tenant that query() names, and starts the authorization for a chosen
 * one. query() is called anew for each load and each start, so both use the values of that moment.
 */
import { onScopeDispose, shallowRef, watch } from 'vue'
import { getImAuthorizeUrl, listImProviders, type ImAuthorizeQuery, type ImProvider } from '@/api/system/im'
import { useImAuthorization } from '@/composables/system/useImAuthorization'
import { newest } from '@/utils/newest'

/** The office platforms that a tenant's users can sign in with. */
export function usePlatformSignIn(query: () => ImAuthorizeQuery) {
  const providers = shallowRef<ImProvider[]>([])
  const { pending, start } = useImAuthorization((platform) => getImAuthorizeUrl(platform, query()))
  const begin = newest()

  async function load(): Promise<void> {
    // Taken before the request, so that an answer is dropped when a later load has begun
    // meanwhile.
    const isCurrent = begin()
    const { tenantName } = query()
    // Without them, everybody can still sign in by password.
    const found = tenantName === '' ? [] : await listImProviders(tenantName).catch(() => undefined)
    if (isCurrent()) providers.value = found ?? []
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    () => query().tenantName,
    () => {
      clearTimeout(timer)
      // Each change restarts the 400 ms wait, so quick typing leads to one request after the last
      // key.
      timer = setTimeout(load, 400)
    },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { providers, pending, load, start }
}
