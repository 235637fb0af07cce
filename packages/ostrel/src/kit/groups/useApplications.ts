/*
 * Pages through the join applications of one group and passes on the user's decisions about them.
 * A load replaces or extends the shared rows, and its answer counts only while no newer load has
 * begun and the user's standing in the group is unchanged. A decision goes through the group's
 * busy lock, then reads the first page again and tells the caller when no open application is
 * left.
 */
import { ref, shallowRef } from 'vue'
import { newest } from '../../engine/newest'
import type { Kit } from '../services/context'
import { readApplications, type JoinApplication } from './groupRecords'
import type { Group } from './useGroup'

const PAGE_SIZE = 20

/** Those who wait to be let into the group. */
export function useApplications(kit: Kit, group: Group, onResolved: () => void) {
  const rows = shallowRef<JoinApplication[]>([])
  const hasMore = ref(false)
  const status = ref<'loading' | 'loaded' | 'failed'>('loading')
  // Moves on only after a successful load, so a failed "load more" asks for the same page again.
  let lastPage = 1
  const begin = newest()

  return { rows, hasMore, status, reload, loadMore: () => load(lastPage + 1), decide, clear }

  function reload() {
    return load(1)
  }

  async function load(page: number): Promise<boolean> {
    if (!group.allowed('applications')) {
      status.value = 'loaded'
      return false
    }
    const isNewest = begin()
    const isStanding = group.stillCurrent()
    const isCurrent = () => isNewest() && isStanding()
    status.value = 'loading'
    try {
      const found = readApplications(await group.ask('groupApplications.list', { page, pageSize: PAGE_SIZE }))
      if (!isCurrent()) return false
      rows.value = page === 1 ? found : [...rows.value, ...found]
      lastPage = page
      // When the last page holds exactly 20 records this stays true, and one further load finds
      // nothing.
      hasMore.value = found.length === PAGE_SIZE
      status.value = 'loaded'
      return true
    } catch (failure) {
      if (isCurrent()) {
        status.value = 'failed'
        kit.toastError(failure)
      }
      return false
    }
  }

  async function decide({ userId, name }: JoinApplication, decision: 'approve' | 'reject') {
    const applicant = { applicantUserId: userId, applicantName: name }
    // The group's run refuses while busy too, but the reload and refresh below would still go
    // ahead.
    if (group.busy.value) return
    await group.run('applications', `groupApplications.${decision}`, applicant)
    // Also after a refusal: somebody else may have decided.
    const reloaded = await reload()
    // The conversation carries the number of pending applications.
    await kit.request('conversations.refresh').catch(() => {})
    if (reloaded && !hasMore.value && rows.value.every((row) => row.status !== 0)) onResolved()
  }

  function clear() {
    rows.value = []
    hasMore.value = false
  }
}
