import { watch } from 'vue'
import { deferred } from '../../engine/promises'
import type { Kit } from './context'
import { pageHold } from './pageHold'

/** Has the client stay in this tab, and the page in the window, while something would be lost with them. */
export function useBusyWhile({ client }: Pick<Kit, 'client'>, wouldLose: () => boolean): void {
  const holdPage = pageHold()
  watch(
    [client, wouldLose],
    ([holder, isBusy], _, onCleanup) => {
      if (!isBusy) return
      const { promise, resolve } = deferred<void>()
      holder.keepBusy(promise)
      holdPage(true)
      onCleanup(() => {
        resolve()
        holdPage(false)
      })
    },
    { immediate: true, flush: 'sync' },
  )
}
