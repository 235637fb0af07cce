/*
 * Holds one question at a time and runs its action on `confirm`. While the action runs, `busy`
 * blocks new questions, cancelling and a second run; success clears the question.
 */
import { onBeforeUnmount, ref, shallowRef } from 'vue'

/** Its texts are already translated. */
export interface ConfirmRequest {
  title: string
  detail: string
  confirmText?: string
  danger?: boolean
  run: () => Promise<unknown>
}

/** The state of a `ConfirmDialog`. A failure leaves the question open. */
export function useConfirm(onFailure: (failure: unknown) => void) {
  const request = shallowRef<ConfirmRequest | null>(null)
  const busy = ref(false)

  function ask(question: ConfirmRequest) {
    if (!busy.value) request.value = question
  }

  function cancel() {
    if (!busy.value) request.value = null
  }

  async function confirm() {
    const asked = request.value
    if (!asked || busy.value) return
    busy.value = true
    try {
      await asked.run()
      request.value = null
    } catch (failure) {
      // After unmounting, `request` is null, so a failure that comes late is not reported.
      if (request.value === asked) onFailure(failure)
    } finally {
      busy.value = false
    }
  }

  onBeforeUnmount(() => (request.value = null))
  return { request, busy, ask, cancel, confirm }
}
