import { runEtl, type EtlRun } from '@/api/bi/etl'
import { markHandled, showRequestError } from '@/api/client'
import { useAction } from '../useAction'
import { translate } from '@/utils/i18n'

/** Syncs the analysis data now. A run that the server has recorded as failed is no success. */
export function useSync(detailOf: (run: EtlRun) => string, afterwards: (succeeded: boolean) => unknown) {
  async function sync(): Promise<EtlRun> {
    let succeeded = false
    try {
      const run = await runEtl()
      succeeded = Boolean(run) && run.status !== 'FAILED'
      if (succeeded) return run
      showRequestError(run?.message || translate('bi.etl.failed'))
      return await markHandled(new Error('The sync failed'))
    } finally {
      afterwards(succeeded)
    }
  }
  return useAction(sync, { successKey: (run) => translate('bi.etl.done', { detail: detailOf(run) }) })
}
