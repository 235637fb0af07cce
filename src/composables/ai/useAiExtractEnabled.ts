import { computed, type ComputedRef } from 'vue'
import { loadAiStatusCached } from '@/api/ai/config'
import { useLoader } from '@/composables/useLoader'
import { useUserStore } from '@/stores/user'

/** Whether the user may have documents read, and the feature is on. */
export function useAiExtractEnabled(): ComputedRef<boolean> {
  const user = useUserStore()
  const status = useLoader(loadAiStatusCached, () => user.hasPerm('ai:extract:use'))
  return computed(() => status.data.value?.features?.EXTRACT === true)
}
