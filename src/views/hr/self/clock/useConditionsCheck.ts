import { computed, ref, watch, type Ref } from 'vue'
import { checkClockReadiness, type ClockContext, type PunchAction } from '@/api/hr/clock'
import { useWifiReady } from '@/composables/hr/useWifiReady'
import { collectPunchEvidence, deviceFailureKey } from '@/utils/hr/attendanceDevice'
import { translate } from '@/utils/i18n'
import { blockingReasonOf, needsConditions, readinessKeyOf } from './clockDay'
import type { Clock } from './useClockContext'

export type ReadinessState = 'idle' | 'checking' | 'ready' | 'blocked' | 'failed'

export interface ConditionsCheck {
  state: Readonly<Ref<ReadinessState>>
  canPunch: Readonly<Ref<boolean>>
  /** Why the employee can't punch. */
  statusText: Readonly<Ref<string>>
  /** Only a forced check, which the user asks for, troubles a device that has refused. */
  run: (force?: boolean) => Promise<void>
  reset: () => void
  /** Takes over a refusal that a punch has met, with the message key if it was the device's. */
  block: (text: string, deviceKey?: string) => void
}

interface CheckOptions {
  /** No check runs during a punch. */
  isPaused: () => boolean
  /** What has blocked may be over: the user asks again, or the conditions are met. */
  onUnblocked: () => void
}

const PERMISSION_KEYS = ['hrClock.locationPermission', 'hrClock.wifiPermission']
/** Asking again by itself would prompt the user, or keep the device busy, every half minute. */
const STICKY_KEYS = [...PERMISSION_KEYS, 'hrClock.locationTimeout', 'hrClock.wifiTimeout']

/** Asks the server in the background whether the place and the network would let a punch succeed. */
export function useConditionsCheck(clock: Clock, { isPaused, onUnblocked }: CheckOptions): ConditionsCheck {
  const { context, nextAction, isActive, isSeen } = clock
  const wifiReady = useWifiReady()
  const state = ref<ReadinessState>('idle')
  const explanation = ref('')
  let isSticky = false
  let isQueued = false
  let running: AbortController | undefined

  const isNeeded = computed(() => Boolean(context.value && needsConditions(context.value)))
  const blockingReason = computed(() =>
    context.value ? blockingReasonOf(context.value, wifiReady.value) : '',
  )
  const readinessKey = computed(() => (context.value ? readinessKeyOf(context.value, nextAction.value) : ''))
  const canPunch = computed(
    () => Boolean(context.value) && !blockingReason.value && (!isNeeded.value || state.value === 'ready'),
  )
  const statusText = computed(() => {
    if (blockingReason.value || !isNeeded.value) return blockingReason.value
    if (state.value === 'checking') return translate('hrClock.detectingConditions')
    if (state.value === 'ready') return translate('hrClock.conditionsReady')
    return explanation.value || translate('hrClock.conditionsNotChecked')
  })

  function show(next: ReadinessState, text = ''): void {
    state.value = next
    explanation.value = text
  }

  function reset(keepBlocked = false): void {
    running?.abort()
    if (!(keepBlocked && isSticky && explanation.value)) show('idle')
  }

  function block(text: string, deviceKey?: string): void {
    if (deviceKey) isSticky = STICKY_KEYS.includes(deviceKey)
    show('blocked', text)
  }

  async function run(force = false): Promise<void> {
    const day = context.value
    const action = nextAction.value
    if (!isSeen.value || isPaused()) return
    if (!day || !isNeeded.value || blockingReason.value || action === 'DONE') return reset()
    if (force) {
      isSticky = false
      onUnblocked()
    }
    isQueued = Boolean(running)
    if (running || isSticky) return

    const { signal } = (running = new AbortController())
    show('checking')
    try {
      await ask(day, action, signal)
    } catch (error) {
      fail(deviceFailureKey(error), signal)
    } finally {
      running = undefined
    }
    if (isQueued) await run()
  }

  async function ask({ policy, workDate }: ClockContext, action: PunchAction, signal: AbortSignal) {
    const evidence = await collectPunchEvidence(policy ?? {}, signal)
    signal.throwIfAborted()
    const answer = await checkClockReadiness({ action, workDate, ...evidence }, { signal })
    signal.throwIfAborted()
    if (typeof answer?.allowed !== 'boolean' || !answer.context) throw new Error('The answer has no verdict')
    clock.adopt(answer.context)
    // The new context may have voided the verdict that came with it.
    signal.throwIfAborted()
    if (!answer.allowed) return block(answer.message ?? '')
    show('ready')
    onUnblocked()
  }

  function fail(deviceKey: string | undefined, { aborted }: AbortSignal): void {
    // A refused permission stands even when the check that asked for it no longer counts.
    if (deviceKey && (!aborted || PERMISSION_KEYS.includes(deviceKey))) block(translate(deviceKey), deviceKey)
    else if (!aborted) show('failed', translate('hrClock.conditionCheckFailed'))
  }

  /** A load ends with a check of its own. */
  function runUnlessLoading(): void {
    if (!clock.loading.value) void run()
  }

  watch(
    readinessKey,
    () => {
      reset()
      runUnlessLoading()
    },
    { flush: 'sync' },
  )
  watch(
    isSeen,
    (seen) => {
      // A punch that has begun goes on while the page is hidden, and needs the verdict.
      if (!seen && !(isActive.value && isPaused())) reset(true)
    },
    { flush: 'sync' },
  )
  watch(wifiReady, (ready) => {
    if (ready) runUnlessLoading()
    else if (context.value?.policy?.wifiRequired) reset()
  })

  return { state, canPunch, statusText, run, reset, block }
}
