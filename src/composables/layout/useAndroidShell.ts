import { onScopeDispose, provide, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { handleAndroidBack } from '@/utils/layout/androidBack'
import { parseAppUpdateReady, type AppVersion } from '@/utils/layout/appShell'
import { androidWifi, readAndroidWifi } from '@/utils/hr/attendanceWifi'
import { useSystemBars } from './useSystemBars'

declare global {
  interface Window {
    /** The Android app calls it when the phone's back button is pressed. */
    tavoraAndroidBack?: () => boolean | null
  }
}

/** The app's message has no source window; neither has that of a frame which is gone, but it tells its page's origin. */
function offeredPort({ data, source, origin, ports }: MessageEvent<unknown>): MessagePort | undefined {
  const isForeign = /^https?:/.test(origin) && origin !== location.origin
  return source === null && !isForeign && data === 'tavora:system-bars' ? ports[0] : undefined
}

/** The app greets a page that has loaded, which may be before the client has started. */
let earlyPort: MessagePort | undefined
function keepEarlyPort(event: MessageEvent<unknown>): void {
  earlyPort = offeredPort(event) ?? earlyPort
}
addEventListener('message', keepEarlyPort)

/**
 * The client's end of the Android app: it gives pages what the app can do for them. Without the app no message port
 * ever arrives, and everything reports that it isn't ready.
 */
export function useAndroidShell(homePath: () => string): void {
  const router = useRouter()
  const port = shallowRef<MessagePort | null>(null)
  const wifiReady = ref(false)
  const updateReady = ref(false)
  const version = ref<AppVersion | null>(null)
  let canRing = false

  function ask(text: string): boolean {
    try {
      port.value?.postMessage(text)
      return port.value !== null
    } catch {
      return false
    }
  }

  function checkForUpdate(): boolean {
    updateReady.value &&= ask('tavora:app-update-check')
    return updateReady.value
  }

  function adopt(next: MessagePort): void {
    release()
    port.value = next
    next.onmessage = ({ data }: MessageEvent<unknown>) => {
      if (next === port.value) receive(data, next)
    }
    androidWifi.attach(next, (ready) => {
      wifiReady.value = ready
    })
    ask('tavora:app-update-info')
    window.tavoraAndroidBack = () => handleAndroidBack(router, homePath())
    document.documentElement.dataset.androidSystemBars = ''
  }

  function receive(data: unknown, from: MessagePort): void {
    if (androidWifi.receive(data, from)) return
    if (data === 'tavora:incoming-sound-ready') canRing = true
    const installed = parseAppUpdateReady(data)
    if (!installed) return
    version.value = installed
    updateReady.value = true
  }

  function release(): void {
    androidWifi.detach()
    port.value?.close()
    port.value = null
    canRing = false
    updateReady.value = false
    version.value = null
  }

  function greet(event: MessageEvent<unknown>): void {
    const offered = offeredPort(event)
    if (offered) adopt(offered)
  }

  removeEventListener('message', keepEarlyPort)
  addEventListener('message', greet)
  if (earlyPort) adopt(earlyPort)
  onScopeDispose(() => {
    removeEventListener('message', greet)
    release()
    delete window.tavoraAndroidBack
    delete document.documentElement.dataset.androidSystemBars
  })

  provide('androidVoicePort', () => port.value)
  provide('androidAttendanceWifi', { ready: wifiReady, read: readAndroidWifi })
  provide('androidAppUpdate', { ready: updateReady, version, check: checkForUpdate })
  provide('playAndroidIncomingSound', () => canRing && ask('tavora:incoming-sound'))
  useSystemBars(port)
}
