import { onBeforeUnmount, onDeactivated, type Ref } from 'vue'

const FRAME_PAUSE_MS = 200

/** Watches the camera until it has read one code. */
export function useQrCamera(video: Readonly<Ref<HTMLVideoElement | null>>) {
  let running: { stream?: MediaStream } | undefined

  onBeforeUnmount(stop)
  onDeactivated(stop)

  return { scan, stop }

  /** Gives nothing when it was stopped first; fails when there is no camera to be had. */
  async function scan(): Promise<string | undefined> {
    stop()
    const element = video.value
    if (!element) return
    const own: { stream?: MediaStream } = (running = {})
    try {
      own.stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
      const { readQrCode } = await import('./qrReader')
      if (running !== own) return
      element.srcObject = own.stream
      await element.play()
      for (;;) {
        const text = await readQrCode(element)
        if (running !== own) return
        if (text) return text
        await new Promise((resolve) => setTimeout(resolve, FRAME_PAUSE_MS))
      }
    } catch (failure) {
      if (running === own) throw failure
    } finally {
      // The user may allow the camera only after having left.
      close(own.stream)
    }
  }

  function stop() {
    close(running?.stream)
    running = undefined
  }
}

function close(stream: MediaStream | undefined) {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
