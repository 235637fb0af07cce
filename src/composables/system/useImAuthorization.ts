import { onScopeDispose, ref } from 'vue'
import { whenBack } from '@/utils/whenBack'

/** Leads to an office platform, unless the user has gone on before its address has come. */
export function useImAuthorization(addressOf: (platform: string) => Promise<string>) {
  const pending = ref<string>()
  let hasLeft = false

  async function start(platform: string): Promise<void> {
    pending.value = platform
    try {
      const address = await addressOf(platform)
      if (!hasLeft) location.assign(address)
    } catch (error) {
      pending.value = undefined
      throw error
    }
  }
  whenBack(() => (pending.value = undefined))
  onScopeDispose(() => (hasLeft = true))

  return { pending, start }
}
