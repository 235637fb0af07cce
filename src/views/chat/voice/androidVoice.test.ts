import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { translate } from '@/utils/i18n'
import { createAndroidVoiceRecorder } from './androidVoice'

function setUp() {
  const sent: string[] = []
  const port = Object.assign(new EventTarget(), { postMessage: (text: string) => sent.push(text) })
  const heard = { state: vi.fn(), recorded: vi.fn(), error: vi.fn() }
  const recorder = createAndroidVoiceRecorder(heard, () => port as unknown as MessagePort)
  // The id defaults to that of the latest command, so an answer fits the current recording unless
  // a test passes another id.
  const answer = (name: string, rest = '', id = sent.at(-1)!.split(':')[2]) =>
    port.dispatchEvent(new MessageEvent('message', { data: `tavora:voice-${name}:${id}:${rest}` }))
  const commands = () => sent.map((text) => text.split(':')[1])
  recorder.start()
  return { recorder, heard, answer, sent, commands }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('records through the app, deaf to a recording that was given up', async () => {
  const { recorder, heard, answer, sent, commands } = setUp()
  // The app hasn't reported a start yet, so this stop gives the recording up and sends
  // 'voice-cancel'.
  recorder.stop()
  recorder.start()
  answer('started')
  // A late answer with the first recording's id. If it were accepted, the file would read 'old'
  // and last 9 seconds.
  answer('recorded', `9:${btoa('old')}`, sent[0]!.split(':')[2])
  vi.advanceTimersByTime(2300)
  recorder.stop()
  // 2300 ms are rounded down to 2 whole seconds.
  expect(heard.state).toHaveBeenLastCalledWith('finishing', 2)
  answer('recorded', `2:${btoa('new')}`)

  expect(commands()).toEqual(['voice-start', 'voice-cancel', 'voice-start', 'voice-stop'])
  const [[file, seconds]] = heard.recorded.mock.calls as [[File, number]]
  expect([await file.text(), file.type, seconds]).toEqual(['new', 'audio/mp4', 2])
  // Neither the clock nor a watchdog may outlive the recording.
  expect(vi.getTimerCount()).toBe(0)
})

test.each<[string, (app: ReturnType<typeof setUp>) => unknown, string]>([
  ['a refusal', ({ answer }) => answer('error', 'permission'), 'permission'],
  ['an unknown code', ({ answer }) => answer('error', 'odd'), 'failed'],
  ['broken audio', ({ answer }) => answer('recorded', '2:%%'), 'failed'],
  ['no end', () => vi.advanceTimersByTime(65_000), 'failed'],
  ['no answer to stop', ({ recorder }) => (recorder.stop(), vi.advanceTimersByTime(8000)), 'failed'],
])('fails on %s', (_, step, code) => {
  const app = setUp()
  app.answer('started')
  step(app)
  // Comparing the whole list of calls also proves that the error is reported once.
  expect(app.heard.error.mock.calls).toEqual([[translate(`chat.voice.${code}`)]])
  expect(app.heard.state).toHaveBeenLastCalledWith('idle', 0)
})
