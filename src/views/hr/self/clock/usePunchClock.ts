/*
 * Carries a punch through its steps and keeps the card's context and conditions fresh around it. A
 * click reads the context anew, gathers evidence, has the face verified if the policy asks, and
 * has the server precheck the request; then it is recorded, or waits for the employee to confirm.
 * While a punch runs or waits, isBusy holds back both the periodic refresh and the conditions
 * check, and one abort signal ends the steps when the page is left. Being hidden only stops the
 * refreshes and delays the news to the host.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import {
  getClockContext,
  precheckClock,
  submitClock,
  type ClockPrecheck,
  type DayPunches,
  type PunchAction,
  type PunchRequest,
} from '@/api/hr/clock'
import { verifyClockFace } from '@/api/hr/face'
import { useAction } from '@/composables/useAction'
import { message } from '@/ui'
import { collectPunchEvidence, deviceFailureKey, type PunchEvidence } from '@/utils/hr/attendanceDevice'
import { formatHourMinute } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'
import { needsConditions } from './clockDay'
import { useClockContext, type Clock } from './useClockContext'
import { useConditionsCheck, type ConditionsCheck } from './useConditionsCheck'

export interface PunchClock {
  clock: Clock
  check: ConditionsCheck
  punching: Readonly<Ref<boolean>>
  locating: Readonly<Ref<boolean>>
  /** The precheck that waits for the employee's word. */
  question: Readonly<Ref<ClockPrecheck | undefined>>
  /** A punch is under way, or waits. */
  isBusy: Readonly<Ref<boolean>>
  /** Why the last punch failed. */
  warning: Readonly<Ref<string>>
  refresh: (force?: boolean) => Promise<void>
  punch: () => Promise<unknown>
  confirm: () => Promise<void>
  cancel: () => void
}

interface Host {
  /** Gives nothing when the employee closes the camera. */
  takePhoto: () => Promise<Blob | null | undefined> | undefined
  onPunched: (day: DayPunches) => void
}

const REFRESH_INTERVAL = 30_000

/** A punch from the click to its record: fresh context, evidence, face, precheck, confirmation. */
export function usePunchClock({ takePhoto, onPunched }: Host): PunchClock {
  const punching = ref(false)
  const locating = ref(false)
  // The request as it was prechecked, kept until it is confirmed, cancelled or the page is left.
  // Confirming replaces its evidence and keeps the action and the work date.
  const waiting = shallowRef<{ body: PunchRequest; precheck: ClockPrecheck }>()
  /** One that also blocks the check goes when that block does. */
  const warning = shallowRef<{ text: string; blocks?: boolean }>()
  const isBusy = computed(() => punching.value || Boolean(waiting.value))
  let attempt: AbortController | undefined
  // A recorded punch that the host hasn't heard of yet.
  let untold: DayPunches | undefined

  const clock = useClockContext()
  const { context, nextAction, isSeen } = clock
  const check = useConditionsCheck(clock, {
    isPaused: () => isBusy.value,
    onUnblocked() {
      if (warning.value?.blocks) warning.value = undefined
    },
  })

  async function refresh(force = false): Promise<void> {
    // False means that a load was already under way, was voided or found the page out of sight;
    // then there is nothing new to check.
    if (!(await clock.load())) return
    if (clock.failed.value) check.reset()
    else void check.run(force)
  }

  /** The signal tells that the page has been left: nothing more is read or sent then. A hidden page goes on. */
  async function attend(steps: (signal: AbortSignal) => Promise<void>): Promise<void> {
    // The callers make sure that no other attempt is running, since this replaces the controller
    // that leaving the page aborts.
    const { signal } = (attempt = new AbortController())
    punching.value = true
    warning.value = undefined
    try {
      await steps(signal)
    } catch (error) {
      // After leaving, the abort itself arrives here as an error and isn't worth a warning.
      if (!signal.aborted) warnOf(error)
    } finally {
      punching.value = false
      // A context adopted during the punch may have voided the verdict while checks were paused.
      // If a question now waits, the check is still paused and this does nothing.
      if (check.state.value === 'idle') void check.run()
    }
  }

  function warnOf(error: unknown): void {
    const key = deviceFailureKey(error)
    const text = key ? translate(key) : (error as Error).message || translate('hrClock.loadFailed')
    // A device's failure also blocks the check, so the warning goes when a check succeeds or the
    // user asks for one; other failures stay until the next attempt.
    warning.value = { text, blocks: Boolean(key) }
    if (key) check.block(text, key)
  }

  async function start(action: PunchAction, signal: AbortSignal): Promise<void> {
    // An older load that answered later would overwrite the context read here.
    clock.dropLoad()
    const day = await unlessLeft(getClockContext(), signal)
    clock.adopt(day)
    // Adopting the context may void the verdict or change the action at once. A click on clocking
    // in at 09:59:59 whose context arrives at 10:00:00 ends here instead of clocking out.
    if (!check.canPunch.value || nextAction.value !== action) return

    const body: PunchRequest = { action, workDate: day.workDate, ...(await gather(signal)) }
    if (day.policy?.faceRequired) {
      body.faceToken = await verifyFace(body, signal)
      // The camera was closed: the punch ends without a warning.
      if (!body.faceToken) return
    }

    const precheck = await unlessLeft(precheckClock(body), signal)
    clock.adopt(precheck.context)
    if (!precheck.allowed) {
      const text = precheck.message || context.value?.reason || translate('hrClock.notAvailable')
      // Under a face rule it may be the photo that was refused, and another can be taken at once.
      warning.value = { text, blocks: needsConditions(day) && !day.policy?.faceRequired }
      if (warning.value.blocks) check.block(text)
    } else if (!precheck.requiresConfirmation) await record(body)
    else if (precheck.confirmationToken) waiting.value = { body, precheck }
    else throw new Error(translate('hrClock.confirmUnavailable'))
  }

  async function gather(signal: AbortSignal): Promise<PunchEvidence> {
    // Read from the latest context, so a confirmation follows the policy as it stands then, not as
    // it was at the precheck.
    const policy = context.value?.policy
    locating.value = Boolean(policy?.locationRequired)
    try {
      return await unlessLeft(collectPunchEvidence(policy ?? {}, signal), signal)
    } finally {
      locating.value = false
    }
  }

  async function verifyFace({ action, workDate }: PunchRequest, signal: AbortSignal) {
    const file = await unlessLeft(takePhoto(), signal)
    if (!file) return undefined
    const answer = await unlessLeft(verifyClockFace({ file, action, workDate }), signal)
    // Unlike a closed camera, an answer without a token is a failure and is shown as one.
    if (!answer?.verificationToken) throw new Error(translate('hrClock.faceVerificationFailed'))
    return answer.verificationToken
  }

  async function record(body: PunchRequest): Promise<void> {
    // Not wrapped in unlessLeft: once submitted, the punch counts, and its success is told even if
    // the page has been left meanwhile.
    const day = (await submitClock(body)) ?? {}
    waiting.value = undefined
    const key = body.action === 'CHECK_OUT' ? 'hr.self.clockOutSuccess' : 'hr.self.clockInSuccess'
    message.success(translate(key, { time: formatHourMinute(day.checkOut || day.checkIn) }))
    untold = day
    tellHost()
    // A load begun before the submission may not know of the punch, and while it runs refresh
    // would start no other.
    clock.dropLoad()
    await refresh(true)
  }

  /** The host reloads when it hears of a punch, which a page out of sight shouldn't. */
  function tellHost(): void {
    // Out of sight the punch stays untold, and the watcher on isSeen calls again when the page
    // returns.
    if (!untold || !isSeen.value) return
    onPunched(untold)
    untold = undefined
  }

  // As an action, so that the second of two quick clicks doesn't clock out whom the first has clocked in.
  const punch = useAction(
    async () => {
      // Taken at the click, before anything is awaited, so that start can tell when the fresh
      // context calls for another action.
      const action = nextAction.value
      if (!isBusy.value && isSeen.value && action !== 'DONE') await attend((signal) => start(action, signal))
    },
    { successKey: null },
  )

  async function confirm(): Promise<void> {
    if (punching.value || !waiting.value) return
    const { body, precheck } = waiting.value
    const confirmationToken = precheck.confirmationToken!
    await attend(async (signal) => {
      try {
        await record({ ...body, ...(await gather(signal)), confirmed: true, confirmationToken })
      } catch (error) {
        // A failed confirmation isn't offered again: the employee starts over from a new precheck.
        // The error goes on to attend, which words it.
        waiting.value = undefined
        void refresh()
        throw error
      }
    })
  }

  function cancel(): void {
    // A confirmation that is already being sent can't be withdrawn.
    if (!punching.value) waiting.value = undefined
  }

  // Resuming calls it at once, so a page that comes into sight loads without waiting for the first
  // interval.
  const refresher = useIntervalFn(() => isBusy.value || refresh(), REFRESH_INTERVAL, {
    immediate: false,
    immediateCallback: true,
  })

  watch(
    isSeen,
    (seen) => {
      if (seen) {
        tellHost()
        refresher.resume()
      } else refresher.pause()
    },
    { flush: 'sync' },
  )
  // Fires on leaving and on returning. Hiding the page doesn't change isActive, so a punch under
  // way survives that, and so does a waiting question.
  watch(
    clock.isActive,
    () => {
      attempt?.abort()
      waiting.value = undefined
    },
    { flush: 'sync' },
  )

  return {
    clock,
    check,
    punching,
    locating,
    question: computed(() => waiting.value?.precheck),
    isBusy,
    warning: computed(() => warning.value?.text ?? ''),
    refresh,
    punch,
    confirm,
    cancel,
  }
}

/**
 * Waits for a step, then throws if the page was left meanwhile, so that the next one doesn't
 * start. Takes plain values too, since takePhoto may return undefined instead of a promise; a
 * step's own failure passes through unchanged.
 */
async function unlessLeft<Result>(step: Result, signal: AbortSignal): Promise<Awaited<Result>> {
  const result = await step
  signal.throwIfAborted()
  return result
}
