import { computed, shallowRef, watch, type ComputedRef } from 'vue'

/**
 * The contract as it was last read, also after it could not be read again: the panel with a new signing link, of which
 * nobody has another copy, hangs on it. Another id, or none, lets it go.
 */
export function useLastRead<Contract>(
  contract: () => Contract | undefined,
  id: () => unknown,
): ComputedRef<Contract | undefined> {
  const last = shallowRef<Contract>()
  watch(id, () => (last.value = undefined), { flush: 'sync' })
  watch(
    contract,
    (read) => {
      if (read) last.value = read
    },
    { immediate: true, flush: 'sync' },
  )
  return computed(() => contract() ?? last.value)
}
