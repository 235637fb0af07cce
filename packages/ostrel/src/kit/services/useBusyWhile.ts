import { watch } from 'vue'
import { deferred } from '../../engine/promises'
import type { Kit } from './context'

/** Has the client stay in this tab while something would be lost with it. */
export function useBusyWhile({ client }: Pick<Kit, 'client'>, wouldLose: () => boolean): void {
  watch(
    [client, wouldLose],
    ([holder, isBusy], _, onCleanup) => {
      if (!isBusy) return
      const { promise, resolve } = deferred<void>()
      holder.keepBusy(promise)
      onCleanup(resolve)
    },
    { immediate: true, flush: 'sync' },
  )
}
