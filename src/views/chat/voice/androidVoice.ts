/*
 * Records voice by exchanging text messages with the Android app over a port. A recording goes
 * from preparing, through the app's 'voice-started', to recording, then finishing, and ends with a
 * file or an error. The one `recording` variable holds that state: while it is set, start does
 * nothing, and messages with another id are dropped. Both endings pass through end(), which clears
 * timers, listener and state before the outcome is reported.
 */
import type { RecorderCallbacks } from 'ostrel/kit'
import { translateOr, translate } from '@/utils/i18n'

interface Recording {
  port: MessagePort
  id: string
  /**
   * Unset until the app confirms the start; stop() then cancels, as there is no audio to wait for.
   */
  startedAt?: number
  finishing?: boolean
}

const MAX_SECONDS = 60
const CLOCK_MS = 250
/**
 * Counted from the app's confirmation and longer than MAX_SECONDS, which leaves the app five
 * seconds to deliver by itself.
 */
const RECORDING_WATCHDOG_MS = 65_000
const FINISHING_WATCHDOG_MS = 8000

/** Shared by all recorders, so that a late answer never fits a newer recording. */
let lastId = 0

/** Lets the Android app record: its web view has no microphone of its own. */
export function createAndroidVoiceRecorder(
  callbacks: RecorderCallbacks,
  getPort: () => MessagePort | null | undefined,
) {
  let recording: Recording | undefined
  let clock: ReturnType<typeof setInterval> | undefined
  let watchdog: ReturnType<typeof setTimeout> | undefined

  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a port has no origin
  const ask = (command: string) => recording?.port.postMessage(`tavora:voice-${command}:${recording.id}`)
  // Needs a started recording. At 2.3 seconds it gives 2, and from 60 seconds on it stays at 60.
  const elapsed = () => Math.min(MAX_SECONDS, Math.floor((performance.now() - recording!.startedAt!) / 1000))

  function start(): void {
    if (recording) return
    const port = getPort()
    if (!port) return callbacks.error(errorText('failed'))
    recording = { port, id: String(++lastId) }
    port.addEventListener('message', receive)
    callbacks.state('preparing', 0)
    ask('start')
  }

  function stop(cancel = false): void {
    if (!recording) return
    if (cancel || recording.startedAt === undefined) {
      // Has to precede end(), which clears the recording that ask() takes its port and id from.
      ask('cancel')
      return end()
    }
    // A second stop would otherwise send the command again and restart the wait.
    if (recording.finishing) return
    recording.finishing = true
    // The recording watchdog must be cleared before its variable is reused, or it could still fire
    // while finishing.
    stopTimers()
    watchdog = setTimeout(() => fail('failed'), FINISHING_WATCHDOG_MS)
    callbacks.state('finishing', elapsed())
    ask('stop')
  }

  function receive({ data }: MessageEvent<unknown>): void {
    if (typeof data !== 'string') return
    // 'tavora:voice-recorded:7:2:QUJD' gives id '7', 2 seconds and the audio 'QUJD'. Base64 has no
    // colon, so the audio stays in one piece.
    const [prefix, name, id, first = '', second = ''] = data.split(':')
    if (prefix !== 'tavora' || !recording || id !== recording.id) return
    if (name === 'voice-started' && recording.startedAt === undefined) begin(recording)
    if (name === 'voice-error') fail(first)
    // Accepted without a preceding stop() too, so the app may end a recording itself.
    if (name === 'voice-recorded') deliver(Number(first), second)
  }

  function begin(started: Recording): void {
    started.startedAt = performance.now()
    clock = setInterval(() => callbacks.state('recording', elapsed()), CLOCK_MS)
    watchdog = setTimeout(() => {
      ask('cancel')
      fail('failed')
    }, RECORDING_WATCHDOG_MS)
    callbacks.state('recording', 0)
  }

  function deliver(seconds: number, base64: string): void {
    const file = audioFile(base64)
    if (!file) return fail('failed')
    // Ending first leaves the recorder idle, so the callback may start the next recording.
    end()
    callbacks.recorded(file, seconds)
  }

  function stopTimers(): void {
    clearInterval(clock)
    clearTimeout(watchdog)
  }

  function end(): void {
    stopTimers()
    recording?.port.removeEventListener('message', receive)
    recording = undefined
    callbacks.state('idle', 0)
  }

  function fail(code: string): void {
    end()
    callbacks.error(errorText(code))
  }

  return { start, stop }
}

/**
 * A code without a translation falls back to the general failure text.
 */
const errorText = (code: string) => translateOr(`chat.voice.${code}`, translate('chat.voice.failed'))

function audioFile(base64: string): File | undefined {
  try {
    // atob throws on malformed base64, which the catch turns into undefined and deliver() into a
    // failure.
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    return new File([bytes], 'voice.m4a', { type: 'audio/mp4' })
  } catch {
    return undefined
  }
}
