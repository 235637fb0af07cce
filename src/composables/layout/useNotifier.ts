import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { getCurrentScope, inject, onScopeDispose, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { useConfigStore } from '@/stores/config'
import { translate } from '@/utils/i18n'
import { whenIdle } from '@/utils/idle'

export type NoticeKind = 'chat' | 'notification'
export type BrowserPermission = NotificationPermission | 'unsupported'

const PAUSE = 1200

/** Sounds and browser notifications for new chat and system messages. */
export function useNotifier(isPhone: Readonly<Ref<boolean>>) {
  const router = useRouter()
  const config = useConfigStore()
  const playOnShell = inject<(() => boolean) | undefined>('playAndroidIncomingSound', undefined)
  const supported = window.isSecureContext && 'Notification' in window
  const browserPermission = ref<BrowserPermission>(supported ? Notification.permission : 'unsupported')
  let audio: AudioContext | undefined
  let maySound = false
  const scope = getCurrentScope()
  const starting = useTimeoutFn(() => void whenIdle().then(startAudio), 1500, { immediate: false })
  let lastSound = -Infinity

  /**
   * Browsers allow sound only after the user has touched the page. Starting it can take half a second, which must not
   * delay what the user has just asked for, nor what is being done by then.
   */
  function unlockAudio(): void {
    if (!audio && !starting.isPending.value) starting.start()
    else if (audio && !maySound) tryAudio(audio)
  }

  function startAudio(): void {
    if (audio || !scope?.active) return
    try {
      audio = new AudioContext()
      tryAudio(audio)
    } catch {
      // Without sound the client works all the same.
    }
  }

  /** What has run once may run again without a click. Until then it rests: a running device keeps the processor busy. */
  function tryAudio(device: AudioContext): void {
    device
      .resume()
      .then(() => {
        maySound = true
        return device.suspend()
      })
      .catch(() => undefined)
  }

  function ring(): boolean {
    const now = performance.now()
    if (now - lastSound < PAUSE) return false
    const played = playOnShell?.() || (maySound && playTones(audio!))
    if (played) lastSound = now
    return played
  }

  function showBanner(kind: NoticeKind): void {
    if (isPhone.value || browserPermission.value !== 'granted') return
    try {
      const banner = new Notification(config.systemName, {
        body: translate(kind === 'chat' ? 'layout.newChatMessage' : 'layout.newSystemNotification'),
        icon: '/tavora-logo.png',
        tag: `tavora-${kind}`,
        silent: true,
      })
      banner.onclick = () => {
        window.focus()
        void router.push(kind === 'chat' ? '/chat' : '/messages')
        banner.close()
      }
    } catch {
      // Some browsers offer notifications but refuse to make one.
    }
  }

  function notify(kind: NoticeKind): void {
    ring()
    showBanner(kind)
  }

  async function enableBrowserNotifications(): Promise<void> {
    if (!supported) return
    browserPermission.value = await Notification.requestPermission().catch(() => Notification.permission)
  }

  useEventListener(['click', 'keydown'], unlockAudio, { capture: true })
  onScopeDispose(() => audio?.close().catch(() => undefined))

  return { browserPermission, enableBrowserNotifications, ring, showBanner, notify }
}

function playTones(audio: AudioContext): boolean {
  audio.resume().catch(() => undefined)
  const tones = [
    { frequency: 784, delay: 0 },
    { frequency: 1047, delay: 0.11 },
  ].map(({ frequency, delay }) => {
    const start = audio.currentTime + delay
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    tone.connect(volume).connect(audio.destination)
    const { gain } = volume
    tone.frequency.value = frequency
    gain.setValueAtTime(0.001, start)
    gain.exponentialRampToValueAtTime(0.16, start + 0.025)
    gain.exponentialRampToValueAtTime(0.001, start + 0.16)
    tone.start(start)
    tone.stop(start + 0.17)
    return tone
  })
  tones.at(-1)!.onended = () => audio.suspend().catch(() => undefined)
  return true
}
