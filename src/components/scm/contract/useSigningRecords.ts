import { shallowRef, watch } from 'vue'
import { listSigningRecords, type ContractKind, type SigningRecord } from '@/api/scm/contractSigning'
import { useLoader } from '@/composables/useLoader'
import { usePolling } from '@/composables/usePolling'

const PAUSE = 10_000

/** A contract's signing links, watched while the other party has yet to sign. A failed look keeps the list. */
export function useSigningRecords(
  contract: () => { kind: ContractKind; id: number; status?: string },
  onSigned: () => void,
) {
  const records = shallowRef<SigningRecord[]>([])
  const isAwaited = () => contract().status === 'PARTY_SIGN'
  const { reload } = useLoader(({ kind, id }) => listSigningRecords(kind, id), contract, {
    onLoaded(list) {
      records.value = list
      if (isAwaited() && list[0]?.status === 'SIGNED') onSigned()
    },
  })
  watch([() => contract().id, () => contract().status], () => (records.value = []))
  usePolling(reload, PAUSE, { when: isAwaited })

  return { records, reload }
}
