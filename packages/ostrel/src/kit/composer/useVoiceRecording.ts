/*
 * Drives the host's voice recorder or the built-in one, mirrors its state for the view, and sends
 * the finished recording as a file. `start` stores in `isWanted` whether the result still belongs
 * where it was begun, and the callbacks ask it before sending or showing an error. Leaving the
 * view or losing permission cancels.
 */
import { onBeforeUnmount, onDeactivated, ref, watch } from 'vue'
import { pauseActiveVoice } from '../media/activeVoice'
import type { RecorderCallbacks, RecorderState } from '../services/config'
import { VoiceRecorder } from '../services/voiceRecorder'
import { useBusyWhile } from '../services/useBusyWhile'
import { reporting, type Composer } from './composerContext'
import type { PastedFiles } from './usePastedFiles'
import type { Sending } from './useSending'

export function useVoiceRecording(composer: Composer, { sendFile }: Sending, pasted: PastedFiles) {
  const state = ref<RecorderState>('idle')
  const seconds = ref(0)
  /** Holds while the recording may still go where it was begun. */
  let isWanted = () => false

  const callbacks: RecorderCallbacks = {
    state(next, elapsed) {
      state.value = next
      seconds.value = elapsed
    },
    recorded(file, duration) {
      // A duration of 0 is raised to 1.
      const metadata = { duration: Math.max(1, duration) }
      // The queue may be full: nobody should have to say it all again.
      if (isWanted() && !sendFile(file, { metadata })) pasted.add(file, metadata)
    },
    error(text) {
      if (isWanted()) composer.toast(text)
    },
  }
  const recorder = composer.config.value.mediaCapture?.voice?.(callbacks) ?? new VoiceRecorder(callbacks)
  const isAllowed = () => composer.enabled('recordVoice') && !composer.isBlocked()

  useBusyWhile(composer, () => state.value !== 'idle')
  watch(isAllowed, (allowed) => allowed || cancel())
  onBeforeUnmount(cancel)
  // A page that is only put aside still hears.
  onDeactivated(cancel)
  return { state, seconds, start, finish: () => recorder.stop(false), cancel }

  async function start() {
    if (!isAllowed() || composer.sending.value || state.value !== 'idle') return
    // Set before the recorder starts, because its callbacks consult it.
    isWanted = composer.current()
    composer.panel.value = ''
    pauseActiveVoice()
    await reporting(composer, () => recorder.start())
  }

  function cancel() {
    // Comes before `stop`, so that a recording or error delivered by the recorder while it stops
    // is ignored.
    isWanted = () => false
    recorder.stop(true)
  }
}
