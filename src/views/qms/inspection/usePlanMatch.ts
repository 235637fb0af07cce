import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { matchInspectionPlan, type InspectionLot, type InspectionPlanMatch } from '@/api/qms/plan'
import { noteShown } from '@/utils/stored'

export interface PlanMatching {
  /** Stays while only the quantity changes, so that the inspector can go on typing. */
  match: Readonly<Ref<InspectionPlanMatch | null>>
  /** Only when it is `settled` is it known whether a plan applies. */
  state: Readonly<Ref<'waiting' | 'failed' | 'settled'>>
  /** Asks at once. */
  retry: () => Promise<void>
}

const TYPING_PAUSE = 300

/** The inspection plan and sample for a lot; null asks for nothing. */
export function usePlanMatch(lot: () => InspectionLot | null): PlanMatching {
  const match = shallowRef<InspectionPlanMatch | null>(null)
  const state = ref<PlanMatching['state']['value']>('settled')
  const timer = useTimeoutFn(ask, TYPING_PAUSE, { immediate: false })
  let newest: object | undefined

  async function ask(): Promise<void> {
    timer.stop()
    const asked = lot()
    if (!asked) return
    const request = (newest = {})
    state.value = 'waiting'
    try {
      const answer = await matchInspectionPlan(asked)
      if (request !== newest) return
      match.value = answer
      state.value = 'settled'
    } catch {
      if (request !== newest) return
      match.value = null
      state.value = 'failed'
    }
  }

  watch(
    [() => lot()?.type, () => lot()?.materialId, () => lot()?.lotQty],
    ([type, materialId], [typeBefore, materialBefore]) => {
      newest = undefined
      if (type !== typeBefore || materialId !== materialBefore) match.value = null
      state.value = type ? 'waiting' : 'settled'
      if (type) timer.start()
      else timer.stop()
    },
    { flush: 'sync' },
  )

  // The plan may have been changed while the inspector was typing.
  onScopeDispose(noteShown({ renew: () => ask().then(() => false) }))

  return { match, state, retry: ask }
}
