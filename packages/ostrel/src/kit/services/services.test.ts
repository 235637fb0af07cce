/*
 * Tests the small services of the kit against fixed inputs: error texts, clock times, mutes, the
 * host's directory and voice recording. The first four call a function and compare its answer. The
 * recorder test replaces the browser's media objects and part of its clock, then drives a whole
 * recording through the recorder's callbacks.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { OstrelError } from '../../engine/errors'
import { formatTimeOfDay, wallClock } from './clock'
import { loadDirectoryUsers } from './directory'
import { describeError } from './errors'
import { muteRemainingText } from './mute'
import { fakeKitClient } from './testing'
import { VoiceRecorder } from './voiceRecorder'

// The recorder test turns fake timers on and leaves it to this hook to turn them off, even when it
// fails halfway.
afterEach(() => vi.useRealTimers())

// A readable text reaches the user, without a code in front: "IM_DENIED 403: 不能发送" becomes "不能发送".
// Bare codes, a browser's TypeError and a missing error get a general sentence instead.
it.each([
  [new OstrelError('x', 'x', false, 'IM_DENIED 403: 不能发送'), '不能发送'],
  [new OstrelError('http_502', 'http_502', false, 'http_500'), '服务暂不可用，请稍后重试'],
  [new Error('directory_provider_missing'), '请求未完成，请稍后重试'],
  [new Error('You may not download this file'), 'You may not download this file'],
  [new TypeError('Failed to fetch'), '请求未完成，请稍后重试'],
  [undefined, '请求未完成，请稍后重试'],
])('describes %s', (failure, text) => expect(describeError(failure)).toBe(text))

it('shows times in the host’s zone and on either clock', () => {
  // 16:05 UTC plus 480 minutes is 00:05 on the next day, hence day 2. It also covers midnight,
  // which the 12-hour clock writes as 12.
  const date = wallClock(Date.UTC(2026, 0, 1, 16, 5), { utcOffsetMinutes: 480 })
  expect([date.getDate(), formatTimeOfDay(date, true), formatTimeOfDay(date, false)]).toEqual([
    2,
    '00:05',
    '上午12:05',
  ])
})

// Now is 1.8e12 ms. The first end is in seconds and 61 s away, the second in milliseconds, as a
// string, and 30 s away; both round up to whole minutes. An end of 0 means for good only together
// with isMuted.
it.each([
  [{ muteUntil: 1_800_000_061 }, '2 分钟'],
  [{ muteUntil: '1800000030000' }, '1 分钟'],
  [{ muteEndTime: '0', isMuted: '1' }, '长期'],
  [{ muteEndTime: '0' }, ''],
])('reads the mute %j', (record, text) => expect(muteRemainingText(record, 1.8e12)).toBe(text))

it('offers everybody but the user, and limits only a pick', async () => {
  const people = () => ['1', '2', '3'].map((userId) => ({ userId }))
  // The fake client's user is "1", so two people remain, one more than maxSelection: plain loading
  // returns both, picking rejects.
  const load = (pick: boolean) =>
    loadDirectoryUsers(
      { hostDirectory: { list: people, pick: people } },
      fakeKitClient().client,
      { purpose: 'contactCard', maxSelection: 1 },
      pick,
    )
  expect(await load(false)).toEqual([{ userId: '2' }, { userId: '3' }])
  await expect(load(true)).rejects.toThrow('directory_selection_limit')
})

it.each([
  [800, '录音时间太短，请录制至少 1 秒'],
  [70_000, 'voice.m4a 60'],
])('ends a recording after %i ms and closes the microphone', async (milliseconds, outcome) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'performance'] })
  const track = { stop: vi.fn() }
  vi.stubGlobal('navigator', {
    userAgent: '',
    mediaDevices: { getUserMedia: async () => ({ getTracks: () => [track] }) },
  })
  vi.stubGlobal(
    'MediaRecorder',
    class {
      static isTypeSupported = () => true
      mimeType = 'audio/mp4'
      ondataavailable?: (event: { data: Blob }) => void
      onstop?: () => void
      start = vi.fn()
      /**
       * Delivers the data before the stop event, as browsers do, and both synchronously, so the
       * outcome is there as soon as stop returns.
       */
      stop() {
        this.ondataavailable?.({ data: new Blob(['sound']) })
        this.onstop?.()
      }
    },
  )
  const outcomes: string[] = []
  const recorder = new VoiceRecorder({
    state: vi.fn(),
    error: (text) => outcomes.push(text),
    recorded: (file, seconds) => outcomes.push(`${file.name} ${seconds}`),
  })
  await recorder.start()
  vi.advanceTimersByTime(milliseconds)
  // After 70 s the outcome is still a single one of 60 seconds, so this call must not report a
  // second.
  recorder.stop()
  expect(outcomes).toEqual([outcome])
  expect(track.stop).toHaveBeenCalled()
})
