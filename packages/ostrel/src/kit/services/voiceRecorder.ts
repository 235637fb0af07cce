/*
 * Records the microphone into one audio file and reports progress and outcome through the
 * callbacks. `start` makes a Recording, puts it in `active` and passes its stream to `record`;
 * `stop` ends the recorder, whose `onstop` event lets `complete` deliver the file. The state of an
 * attempt travels in its Recording, so a late answer is recognised by comparing it with `active`.
 * Success, failure and discarding end in `release`, which must run before a new `start` has an
 * effect.
 */
import type { Recorder, RecorderCallbacks } from './config'

interface Recording {
  pieces: Blob[]
  timers: ReturnType<typeof setTimeout>[]
  stream?: MediaStream
  recorder?: MediaRecorder
  /**
   * Missing until the recorder runs; `stop` then has nothing to finish and just releases the
   * recording.
   */
  startedAt?: number
  /** Fixed when it is stopped on purpose. */
  elapsed?: number
}

const LIMIT_SECONDS = 60
const TICK_MS = 250
const FINISH_MS = 5000
const MP4_TYPES = ['audio/mp4;codecs=mp4a.40.2', 'audio/mp4']
const OPUS_TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg;codecs=opus']
const EXTENSIONS = { mp4: 'm4a', aac: 'aac', ogg: 'ogg', webm: 'webm' }

/**
 * Rounds down and caps, so 59,900 ms gives 59 and a timer that fires late at 60,200 ms still gives
 * 60.
 */
const wholeSeconds = (elapsed: number) => Math.min(LIMIT_SECONDS, Math.floor(elapsed / 1000))
const isDesktopShell = () => /electron/i.test(navigator.userAgent)

/** Records one voice message at a time from the microphone. Its error texts are not yet translated. */
export class VoiceRecorder implements Recorder {
  private active: Recording | undefined

  constructor(private readonly callbacks: RecorderCallbacks) {}

  async start(): Promise<void> {
    if (this.active) return
    const recording: Recording = { pieces: [], timers: [] }
    this.active = recording
    this.callbacks.state('preparing', 0)
    try {
      const preferred = isDesktopShell() ? [...OPUS_TYPES, ...MP4_TYPES] : [...MP4_TYPES, ...OPUS_TYPES]
      // When no type is supported this is undefined, and the recorder chooses its own format,
      // which `complete` reads back.
      const mimeType = preferred.find((type) => MediaRecorder.isTypeSupported(type))
      recording.stream = await navigator.mediaDevices.getUserMedia({
        audio: { channelCount: { ideal: 1 }, echoCancellation: true, noiseSuppression: true },
      })
      // `stop` may have released the recording while the permission question was open. `release`
      // found no stream then, so the microphone that arrives now has to be closed here.
      if (this.active !== recording) return closeMicrophone(recording)
      this.record(recording, new MediaRecorder(recording.stream, { mimeType, audioBitsPerSecond: 32_000 }))
    } catch {
      this.fail(
        recording,
        isDesktopShell()
          ? '无法录音。请在系统设置中允许此应用使用麦克风，然后重试。'
          : '无法录音，请允许浏览器使用麦克风后重试',
      )
    }
  }

  stop(discard = false): void {
    const recording = this.active
    if (!recording) return
    if (discard || recording.startedAt === undefined) return this.release(recording)
    if (recording.elapsed !== undefined) return
    recording.elapsed = performance.now() - recording.startedAt
    // Timeouts and intervals share their ids in browsers, so this ends the ticking as well.
    recording.timers.forEach(clearTimeout)
    const giveUp = () => this.fail(recording, '录音未能完成，请重试')
    // `onstop` normally ends the wait; without it the recording fails after five seconds.
    recording.timers = [setTimeout(giveUp, FINISH_MS)]
    this.callbacks.state('finishing', wholeSeconds(recording.elapsed))
    try {
      recording.recorder?.stop()
      closeMicrophone(recording)
    } catch {
      giveUp()
    }
  }

  private record(recording: Recording, recorder: MediaRecorder): void {
    recording.recorder = recorder
    recorder.ondataavailable = ({ data }) => data.size && recording.pieces.push(data)
    recorder.onerror = () => this.fail(recording, '录音中断，请检查麦克风后重试')
    recorder.onstop = () => this.complete(recording, recorder)
    for (const track of recording.stream?.getTracks() ?? []) {
      track.onended = () => this.fail(recording, '麦克风已断开，请重新录音')
    }
    recorder.start()
    const startedAt = performance.now()
    recording.startedAt = startedAt
    recording.timers = [
      setInterval(
        () => this.callbacks.state('recording', wholeSeconds(performance.now() - startedAt)),
        TICK_MS,
      ),
      setTimeout(() => this.stop(), LIMIT_SECONDS * 1000),
    ]
    this.callbacks.state('recording', 0)
  }

  private complete(recording: Recording, recorder: MediaRecorder): void {
    const { elapsed, pieces } = recording
    // Only `stop` sets `elapsed`, so without it the recorder has ended by itself.
    if (elapsed === undefined) return this.fail(recording, '录音中断，请重新录音')
    if (elapsed < 1000) return this.fail(recording, '录音时间太短，请录制至少 1 秒')
    const type = recorder.mimeType || pieces[0]?.type || ''
    const extension = Object.entries(EXTENSIONS).find(([mark]) => type.includes(mark))?.[1]
    if (!pieces.length || !extension) return this.fail(recording, '未录到有效声音，请检查麦克风后重试')
    // Released first, so that `idle` is reported before the file and the callback can start a new
    // recording.
    this.release(recording)
    this.callbacks.recorded(new File(pieces, `voice.${extension}`, { type }), wholeSeconds(elapsed))
  }

  private fail(recording: Recording, text: string): void {
    if (this.active !== recording) return
    this.release(recording)
    this.callbacks.error(text)
  }

  private release(recording: Recording): void {
    this.active = undefined
    recording.timers.forEach(clearTimeout)
    const { recorder } = recording
    if (recorder) {
      // Detached before stopping, or the `onstop` of a discarded recording would still reach
      // `complete`.
      recorder.ondataavailable = recorder.onerror = recorder.onstop = null
      try {
        if (recorder.state !== 'inactive') recorder.stop()
      } catch {
        // Closing the microphone ends it too.
      }
    }
    closeMicrophone(recording)
    this.callbacks.state('idle', 0)
  }
}

function closeMicrophone({ stream }: Recording): void {
  for (const track of stream?.getTracks() ?? []) {
    track.onended = null
    track.stop()
  }
}
