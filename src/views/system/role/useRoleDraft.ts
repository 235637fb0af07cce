import { watch } from 'vue'
import type { RoleRecord } from '@/api/system/role'
import { useDraft } from '@/composables/useDraft'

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

type Options<Draft extends object> = Omit<Parameters<typeof useDraft<Draft, RoleRecord>>[1], 'reload'>

/** A panel's working copy of its role. */
export function useRoleDraft<Draft extends object>(
  detail: () => RoleRecord,
  emit: PanelEmit,
  options: Options<Draft>,
): ReturnType<typeof useDraft<Draft, RoleRecord>> {
  const edited = useDraft(detail, { ...options, reload: () => emit('saved') })
  watch(edited.dirty, (isDirty) => emit('update:dirty', isDirty), { immediate: true })
  return edited
}

/** A set of ids, whose order says nothing. */
export const inOrder = (ids: readonly number[] | null | undefined): number[] =>
  (ids ?? []).toSorted((one, other) => one - other)
