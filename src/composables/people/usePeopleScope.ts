/*
 * Keeps the choice of whom a list of people offers, and the ids picked lately, in the browser's
 * storage under a key for each owner and kind. `scope` decides what `params` adds to a request and
 * whether order() sorts the answer. remember() merges new picks with the stored ones, and a change
 * of owner resets the scope and reads the picks of the new one.
 */
import { computed, onScopeDispose, ref, watch, type ComputedRef, type Ref } from 'vue'
import { useUserStore } from '@/stores/user'
import { idsOf } from '@/utils/idsOf'
import { readStorage, writeStorage } from '@/utils/storage'

export type Scope = 'all' | 'recent' | 'department'

export interface PeopleScope {
  /** Whom the list offers: everyone, those picked lately, or the user's own department. */
  scope: Ref<Scope>
  /** The last picked first. */
  recentIds: Ref<string[]>
  /** The tenant and the user that the recent picks belong to. */
  owner: ComputedRef<string | null>
  hasDepartment: ComputedRef<boolean>
  /** Nobody can match, so that no request is needed. */
  empty: ComputedRef<boolean>
  /** What the scope adds to a request. */
  params: ComputedRef<ScopeParams>
  order: <Person extends { id: number | string }>(people: Person[]) => Person[]
  /** Notes picked people as recent, unless another user has signed in since. */
  remember: (ids: PersonId | readonly PersonId[], pickedBy?: string | null) => void
  refresh: () => void
}

export interface ScopeParams {
  ids?: string
  sameDepartment?: boolean
  deptId?: number | null
  includeChildren?: boolean
}

type PersonId = number | string

interface Pick {
  id: string
  at: number
}

const MAX_RECENT = 10
/**
 * 720 hours, which is 30 days.
 */
const LIFETIME = 720 * 60 * 60 * 1000

export function usePeopleScope(kind: 'user' | 'employee' = 'user'): PeopleScope {
  const user = useUserStore()
  const scope = ref<Scope>('all')
  const recentIds = ref<string[]>([])

  const owner = computed(() => {
    // User 3 of tenant 1 becomes '1:3'. Without a user there is no owner, hence no storage key,
    // and nothing is read or written.
    const tenant = user.user?.tenantId ?? user.tenantName ?? 'platform'
    return user.user && `${tenant}:${user.user.id}`
  })
  const storageKey = computed(
    () => owner.value && `kesto_erp_people_recent:v1:${encodeURIComponent(owner.value)}:${kind}`,
  )
  // Compares with null, so that a department with id 0 would count.
  const hasDepartment = computed(() => user.user?.deptId != null)
  const empty = computed(
    () =>
      (scope.value === 'recent' && !recentIds.value.length) ||
      (scope.value === 'department' && !hasDepartment.value),
  )
  const params = computed<ScopeParams>(() => {
    // Without picks this is an empty text; `empty` tells callers beforehand that the request can
    // be spared.
    if (scope.value === 'recent') return { ids: recentIds.value.join(',') }
    if (scope.value === 'all') return {}
    return { sameDepartment: true, deptId: user.user?.deptId, includeChildren: false }
  })

  const storedPicks = () => (storageKey.value ? readPicks(storageKey.value) : [])

  function refresh() {
    recentIds.value = idsOf(storedPicks())
  }

  function remember(ids: PersonId | readonly PersonId[], pickedBy = owner.value) {
    // Takes one id or several and drops the unusable ones; if none is left, nothing is written.
    const picked = [ids].flat().flatMap((id) => personId(id) ?? [])
    if (!storageKey.value || pickedBy !== owner.value || !picked.length) return
    const at = Date.now()
    // The last of the new ids goes first: 5, 7 on top of a stored 5, 2 gives 7, 5, 2. The storage
    // is read again here, so picks from another tab are kept.
    const picks = firstPicks([...picked.toReversed().map((id) => ({ id, at })), ...storedPicks()])
    writeStorage(storageKey.value, picks)
    recentIds.value = idsOf(picks)
  }

  function order<Person extends { id: PersonId }>(people: Person[]): Person[] {
    if (scope.value !== 'recent') return people
    // Goes by the picks and not by the answer, so people who weren't picked are left out. Ids are
    // compared as text, since they may arrive as numbers.
    return recentIds.value.flatMap((id) => people.find((person) => String(person.id) === id) ?? [])
  }

  // Browsers send this event to the other tabs, which is how their picks arrive here.
  const onStorage = ({ key }: StorageEvent) => {
    if (key === storageKey.value) refresh()
  }
  addEventListener('storage', onStorage)
  onScopeDispose(() => removeEventListener('storage', onStorage))

  // Runs at once when the owner changes, so that nobody sees the picks of the user before; the
  // immediate run does the first reading.
  watch(
    owner,
    () => {
      scope.value = 'all'
      refresh()
    },
    { immediate: true, flush: 'sync' },
  )

  return { scope, recentIds, owner, hasDepartment, empty, params, order, remember, refresh }
}

/** Anything may stand in the browser's storage. */
function readPicks(key: string): Pick[] {
  const stored = readStorage<unknown>(key, [])
  const now = Date.now()
  const picks = (Array.isArray(stored) ? (stored as (Partial<Pick> | null)[]) : []).flatMap((entry) => {
    const id = personId(entry?.id)
    const at = entry?.at
    // Picks from the future count as damaged, and one of exactly 720 hours has expired.
    return id && typeof at === 'number' && at <= now && now - at < LIFETIME ? [{ id, at }] : []
  })
  return firstPicks(picks)
}

function firstPicks(picks: Pick[]): Pick[] {
  // Doubles go before the cut, or they would take places among the ten; the first of them stays.
  return picks
    .filter(({ id }, index) => picks.findIndex((pick) => pick.id === id) === index)
    .slice(0, MAX_RECENT)
}

/** Ids beyond the safe integers have lost digits unless they travel as text. */
function personId(id: unknown): string | null {
  // The pattern refuses zero, signs, leading zeros and more than 24 digits, so that '07' and '7'
  // can't stand for two people.
  if (typeof id === 'number' ? !Number.isSafeInteger(id) : typeof id !== 'string') return null
  return /^[1-9]\d{0,23}$/.test(String(id)) ? String(id) : null
}
