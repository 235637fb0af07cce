import { useEventListener, useIntervalFn } from '@vueuse/core'
import { onMounted, onScopeDispose, ref, watch, type Ref } from 'vue'
import { getToken } from '@/api/client'
import { listSystemMessages } from '@/api/system/message'
import { useUserStore } from '@/stores/user'
import { readStorage, writeStorage } from '@/utils/storage'

const INTERVAL = 15_000

/** Keeps the number of unread system messages, and tells of a message that arrived while the client is open. */
export function useUnreadNotifications(onNew: () => void): {
  count: Readonly<Ref<number>>
  refresh: () => Promise<void>
} {
  const user = useUserStore()
  const count = ref(0)
  let newestSeen: bigint | undefined
  let polls = 0

  async function refresh(): Promise<void> {
    const token = getToken()
    if (!token) return
    const poll = (polls += 1)
    try {
      const { records, total } = await listSystemMessages(
        { current: 1, size: 1, unread: true },
        { silent: true },
      )
      if (poll !== polls || token !== getToken()) return
      count.value = Number(total) || 0
      noteNewest(BigInt(records[0]?.id ?? 0))
    } catch {
      // The next poll tries again.
    }
  }

  function noteNewest(newest: bigint): void {
    const before = newestSeen
    if (before !== undefined && newest <= before) return
    newestSeen = newest
    if (before !== undefined && claimNotice(newest)) onNew()
  }

  /** False when another tab of the same user has already told of the message. */
  function claimNotice(newest: bigint): boolean {
    const key = `kesto_notification_last_${user.user?.id ?? ''}`
    const told = String(readStorage<unknown>(key, 0))
    if (/^\d+$/.test(told) && newest <= BigInt(told)) return false
    writeStorage(key, String(newest))
    return true
  }

  const poll = () => void refresh()

  watch(
    () => user.token,
    () => {
      polls += 1
      count.value = 0
      newestSeen = undefined
      poll()
    },
  )
  onMounted(poll)
  // Also while the page is hidden, unlike `usePolling`: that is when the browser's notification is needed.
  useIntervalFn(poll, INTERVAL)
  useEventListener('focus', poll)
  onScopeDispose(() => (polls += 1))

  return { count, refresh }
}
