import { computed, ref, shallowReactive, watch } from 'vue'
import type { RoleRecord } from '@/api/system/role'
import { useAction } from '@/composables/useAction'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { sameIdSet } from './roleFields'

export interface PanelProps {
  /** A panel serves one role: another role gets new panels. */
  detail: RoleRecord
  readonly?: boolean
  /** The detail is being read again, so nothing may be saved on top of it. */
  busy?: boolean
}

export interface PanelEmit {
  (event: 'update:dirty', dirty: boolean): void
  (event: 'saved'): void
}

interface DraftOptions<Draft> {
  read: (detail: RoleRecord) => Draft
  /** What of a draft counts and is sent; by default all. Lists are sets of ids. */
  toBody?: (draft: Draft) => Draft
  send: (detail: RoleRecord, body: Draft) => Promise<unknown>
  successKey: string
  emit: PanelEmit
}

/** A panel's working copy. When the role is read again, the fields that the user has changed stay and the others follow. */
export function useRoleDraft<Draft extends object>(detail: () => RoleRecord, options: DraftOptions<Draft>) {
  const { read, toBody = (values) => values, send, successKey, emit } = options
  let unchanged = read(detail())
  const draft = shallowReactive({ ...unchanged })
  const dirty = computed(() => differences(toBody(draft), toBody(read(detail()))).length > 0)
  const saving = ref(false)
  const store = useAction((values: Draft) => send(detail(), toBody(values)), {
    successKey,
    loading: saving,
    reload(_, values) {
      unchanged = values
      emit('saved')
    },
  })

  watch(detail, follow)
  watch(dirty, (isDirty) => emit('update:dirty', isDirty), { immediate: true })
  useDirtyGuard(dirty, saving, reset)

  return { draft: draft as Draft, dirty, saving, reset, save: () => store({ ...draft }) }

  function follow(): void {
    const edits = differences(draft, unchanged)
    reset()
    Object.assign(draft, Object.fromEntries(edits))
  }

  function reset(): void {
    unchanged = read(detail())
    Object.assign(draft, unchanged)
  }
}

function differences(values: object, others: object): [string, unknown][] {
  return Object.entries(values).filter(([name, value]) => {
    const other = (others as Record<string, unknown>)[name]
    return Array.isArray(value) ? !sameIdSet(value, other as number[]) : (value ?? '') !== (other ?? '')
  })
}
