import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { getImAuthorizeUrl, listImProviders, type ImAuthorizeQuery, type ImProvider } from '@/api/system/im'
import { newest } from '@/utils/newest'
import { whenBack } from '@/utils/whenBack'

/** The office platforms that a tenant's users can sign in with. */
export function usePlatformSignIn(query: () => ImAuthorizeQuery) {
  const providers = shallowRef<ImProvider[]>([])
  const pending = ref<string>()
  const begin = newest()

  async function load(): Promise<void> {
    const isCurrent = begin()
    const { tenantName } = query()
    // Without them, everybody can still sign in by password.
    const found = tenantName === '' ? [] : await listImProviders(tenantName).catch(() => undefined)
    if (isCurrent()) providers.value = found ?? []
  }

  async function start(platform: string): Promise<void> {
    pending.value = platform
    try {
      location.assign(await getImAuthorizeUrl(platform, query()))
    } catch (error) {
      pending.value = undefined
      throw error
    }
  }
  whenBack(() => (pending.value = undefined))

  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    () => query().tenantName,
    () => {
      clearTimeout(timer)
      timer = setTimeout(load, 400)
    },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { providers, pending, load, start }
}
