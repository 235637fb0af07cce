import { onScopeDispose, shallowRef, type ShallowRef } from 'vue'
import { inspectApkUpload, inspectAppRelease, type ApkInspection } from '@/api/system/appRelease'
import { translate } from '@/utils/i18n'
import { percentSent } from './apk'

export interface InspectionState {
  running?: boolean
  /** How much of a new file has been sent. */
  percent?: number
  result?: ApkInspection
  error?: string
}

export interface Inspection {
  state: Readonly<ShallowRef<InspectionState>>
  /** Has the server read a new file, or the package of the draft with this id. */
  start: (source: File | number) => Promise<void>
  /** Forgets the result, and cancels an upload that is under way. */
  reset: () => void
}

export function useInspection(): Inspection {
  const state = shallowRef<InspectionState>({})
  let running: AbortController | undefined

  function reset() {
    running?.abort()
    state.value = {}
  }

  async function start(source: File | number) {
    reset()
    const { signal } = (running = new AbortController())
    const show = (next: InspectionState) => void (signal.aborted || (state.value = next))
    show({ running: true, percent: typeof source === 'number' ? undefined : 0 })
    try {
      const result = await (typeof source === 'number'
        ? inspectAppRelease(source, { signal })
        : inspectApkUpload(source, {
            signal,
            onUploadProgress(sent) {
              if (state.value.running) show({ running: true, percent: percentSent(sent, source, 95) })
            },
          }))
      show({ result })
    } catch (error) {
      show({ error: (error as Error).message || translate('appUpdate.retryApk') })
    }
  }

  onScopeDispose(reset)
  return { state, start, reset }
}
