/*
 * Gets a file from the host's `mediaCapture.pickFile`, or else from a file input, and passes it to
 * `sendFile`. The host's answer is awaited in place, while the input answers later through
 * `onChosen`, so `isWanted` carries the check between the two.
 */
import type { Ref } from 'vue'
import { reporting, type Composer } from './composerContext'
import type { Sending } from './useSending'

/** Asks the host or the browser for a file. The choice may take long, and counts only for where it was asked. */
export function useFilePick(
  composer: Composer,
  { sendFile }: Sending,
  chooser: Readonly<Ref<HTMLInputElement | null>>,
) {
  let isWanted = () => false

  return { pickFile, onChosen }

  async function pickFile(accept: string, camera: boolean) {
    composer.panel.value = ''
    const capture = composer.config.value.mediaCapture
    if (capture?.pickFile) {
      await reporting(composer, async (isCurrent) => {
        const file = await capture.pickFile!({ accept, camera })
        if (file && isCurrent()) sendFile(file)
      })
    } else if (chooser.value) {
      isWanted = composer.current()
      chooser.value.accept = accept
      // The attribute stays on the element, so a pick without the camera has to remove it.
      if (camera) chooser.value.setAttribute('capture', 'environment')
      else chooser.value.removeAttribute('capture')
      chooser.value.click()
    }
  }

  function onChosen() {
    const file = chooser.value?.files?.[0]
    if (file && isWanted()) sendFile(file)
    // Browsers fire no change event when the same file is chosen again, unless the value was
    // cleared.
    if (chooser.value) chooser.value.value = ''
  }
}
