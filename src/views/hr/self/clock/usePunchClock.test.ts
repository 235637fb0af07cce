/*
 * Mounts a card inside a kept-alive page and drives it through clicks, page changes and visibility
 * changes, with the API and the device's evidence mocked. Opening the card loads the context and
 * checks the conditions once, and each test goes on from there by replacing an answer or holding
 * one back. What counts is which calls are made and what the card shows, above all when a page is
 * left, hidden or clicked twice in the middle of a step.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, ref } from 'vue'
import * as api from '@/api/hr/clock'
import { deferred } from '@/composables/testing'
import { AttendanceDeviceError, collectPunchEvidence, type PunchEvidence } from '@/utils/hr/attendanceDevice'
import { usePunchClock, type PunchClock } from './usePunchClock'

vi.mock('@/api/hr/clock')
// The rest of the module stays real, so the AttendanceDeviceError thrown here is the class that
// the code under test recognises.
vi.mock('@/utils/hr/attendanceDevice', async (original) => ({
  ...(await original<object>()),
  collectPunchEvidence: vi.fn(),
}))

const { getClockContext, checkClockReadiness, precheckClock, submitClock } = vi.mocked(api)
const collect = vi.mocked(collectPunchEvidence)
const context = {
  workDate: '2026-03-11',
  serverTime: '2026-03-11 09:20:00',
  allowed: true,
  nextAction: 'CHECK_IN',
  shift: { startTime: '09:00', endTime: '18:00' },
  policy: { locationRequired: true },
} as api.ClockContext
const late = { allowed: true, context, requiresConfirmation: true, confirmationToken: 'token' }
const at = (latitude: number) => ({ location: { latitude } }) as PunchEvidence
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/**
 * Gives the card back after its first load and check have settled. Without a profile the card
 * isn't set up yet, and card is undefined.
 */
async function openCard({ hasProfile = ref(true) } = {}) {
  let card!: PunchClock
  const onPunched = vi.fn()
  const isOpen = ref(true)
  const Card = defineComponent(() => {
    card = usePunchClock({ takePhoto: () => undefined, onPunched })
    return () => h('div')
  })
  const Page = defineComponent(() => () => h('main', hasProfile.value ? h(Card) : []))
  // Attached to the document because the card takes its page for open only if its element is
  // connected.
  mount(() => h(KeepAlive, () => (isOpen.value ? h(Page) : null)), { attachTo: document.body })
  await flushPromises()
  return { card, isOpen, onPunched }
}

async function setVisibility(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
  await flushPromises()
}

beforeEach(() => {
  // setTimeout stays real, so that flushPromises still settles while the intervals wait for the
  // test to move them.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] })
  vi.resetAllMocks()
  // The reset has dropped the answers of the test before, so each is given anew.
  getClockContext.mockResolvedValue(context)
  checkClockReadiness.mockResolvedValue({ allowed: true, context })
  precheckClock.mockResolvedValue({ allowed: true, context })
  submitClock.mockResolvedValue({ checkIn: context.serverTime })
  collect.mockResolvedValue(at(1))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('two quick clicks make one punch, also when the first has been recorded between them', async () => {
  const { card, onPunched } = await openCard()
  // Without a policy the day after this punch needs no conditions, and clocking out would be
  // possible at once: only the action's own guard holds the second click back.
  submitClock.mockImplementation(async () => {
    const attendance = { checkIn: context.serverTime }
    getClockContext.mockResolvedValue({ ...context, attendance, policy: null })
    return attendance
  })
  await card.punch()
  expect(card.clock.nextAction.value).toBe('CHECK_OUT')
  await card.punch()
  expect(submitClock).toHaveBeenCalledOnce()
  expect(onPunched).toHaveBeenCalledOnce()
})

test('cancelling sends nothing', async () => {
  precheckClock.mockResolvedValue(late)
  const { card } = await openCard()
  await card.punch()
  expect(card.question.value).toBe(late)
  // Drops the waiting question, so the confirm after it finds nothing to send.
  card.cancel()
  await card.confirm()
  expect(submitClock).not.toHaveBeenCalled()
})

test('confirming reads fresh evidence, once', async () => {
  precheckClock.mockResolvedValue(late)
  const { card } = await openCard()
  await card.punch()
  collect.mockResolvedValue(at(2))
  // Both start in the same tick; the first sets punching before it waits for anything, and the
  // second returns.
  await Promise.all([card.confirm(), card.confirm()])
  // The position is the second one, not that of the precheck, and the token comes along.
  expect(submitClock.mock.calls).toEqual([
    [
      {
        action: 'CHECK_IN',
        workDate: context.workDate,
        ...at(2),
        confirmed: true,
        confirmationToken: 'token',
      },
    ],
  ])
})

test('a confirmation without a token is a failure, not a dialog', async () => {
  precheckClock.mockResolvedValue({ ...late, confirmationToken: null })
  const { card } = await openCard()
  await card.punch()
  expect(card.question.value).toBeUndefined()
  expect(card.warning.value).toContain('尚未记录')
  expect(submitClock).not.toHaveBeenCalled()
})

test('a refused permission is asked for again only by the user', async () => {
  // Refuses once only: a check that started by itself later would succeed and show up as a second
  // call.
  collect.mockRejectedValueOnce(new AttendanceDeviceError('hrClock.locationPermission'))
  const { card } = await openCard()
  // Spans two refreshes of 30 seconds, each of which loads the context and would check again if
  // the refusal didn't hold.
  await wait(65_000)
  await setVisibility('hidden')
  await setVisibility('visible')
  expect(collect).toHaveBeenCalledOnce()
  expect(card.check.statusText.value).toContain('未获定位权限')
  // The forced refresh stands for the user's request and lifts the refusal.
  await card.refresh(true)
  await flushPromises()
  expect(card.check.canPunch.value).toBe(true)
})

test('so is one that was refused while the page was hidden', async () => {
  const prompt = deferred<PunchEvidence>()
  collect.mockReturnValueOnce(prompt.promise)
  await openCard()
  await setVisibility('hidden')
  // The check was aborted when the page was hidden, yet the refusal must still be remembered on
  // its return.
  prompt.reject(new AttendanceDeviceError('hrClock.locationPermission'))
  await setVisibility('visible')
  expect(collect).toHaveBeenCalledOnce()
})

test('a page that is left during a punch reads and sends nothing more', async () => {
  const { card, isOpen } = await openCard()
  const position = deferred<PunchEvidence>()
  // Holds the punch at its evidence, after the fresh context has been read.
  collect.mockReturnValueOnce(position.promise)
  void card.punch()
  await flushPromises()
  isOpen.value = false
  await flushPromises()
  // Forgets the calls so far and keeps the answers, so that whatever is counted below came after
  // the page was left.
  vi.clearAllMocks()
  position.resolve(at(1))
  // Long enough for four refreshes, which a page that is left must not make.
  await wait(120_000)
  for (const call of [getClockContext, collect, checkClockReadiness, precheckClock])
    expect(call).not.toHaveBeenCalled()

  isOpen.value = true
  await flushPromises()
  expect(card.check.canPunch.value).toBe(true)
})

test('a punch goes on when the phone is put away, and the page hears of it on its return', async () => {
  const { card, onPunched } = await openCard()
  const position = deferred<PunchEvidence>()
  collect.mockReturnValueOnce(position.promise)
  void card.punch()
  await setVisibility('hidden')
  // Hiding leaves the page active, so the punch isn't aborted and goes on to the submission.
  position.resolve(at(1))
  await flushPromises()
  expect(submitClock).toHaveBeenCalledOnce()
  expect(onPunched).not.toHaveBeenCalled()
  await setVisibility('visible')
  expect(onPunched).toHaveBeenCalledOnce()
})

test('a card that appears on a page already left waits for its return', async () => {
  const hasProfile = ref(false)
  const { isOpen } = await openCard({ hasProfile })
  isOpen.value = false
  await flushPromises()
  // The card is now mounted inside the detached page, so being mounted mustn't count as being
  // open.
  hasProfile.value = true
  await flushPromises()
  expect(getClockContext).not.toHaveBeenCalled()
  isOpen.value = true
  await flushPromises()
  expect(getClockContext).toHaveBeenCalledOnce()
})

test('the cut-off comes by the server’s clock, and the conditions are checked for clocking out', async () => {
  const almost = { ...context, serverTime: '2026-03-11 09:59:58' }
  getClockContext.mockResolvedValue(almost)
  // The check's answer sets the clock as well; the usual context would put it back to 09:20.
  checkClockReadiness.mockResolvedValueOnce({ allowed: true, context: almost })
  // The check for clocking out never answers, so a punch that is possible at the end would rest on
  // the verdict for clocking in.
  checkClockReadiness.mockReturnValue(new Promise(() => {}))
  const { card } = await openCard()
  // From 09:59:58 this reaches 10:00:00, an hour after the start, when the action turns to
  // clocking out and voids the first verdict.
  await wait(2000)
  expect(card.clock.now.value.format('HH:mm:ss')).toBe('10:00:00')
  expect(checkClockReadiness.mock.calls.map(([{ action }]) => action)).toEqual(['CHECK_IN', 'CHECK_OUT'])
  expect(card.check.canPunch.value).toBe(false)
})
