/*
 * Turns the business chat store's contacts into a list to pick people from. useDirectory runs
 * listDirectory through useLoader and filters the answer, while listDirectory can also be awaited
 * directly, without loading state.
 */
import { computed, toRaw, type ComputedRef } from 'vue'
import type { ChatContact } from '@/api/system/chat'
import { useLoader } from '@/composables/useLoader'
import { useBusinessChatStore } from '@/stores/businessChat'
import { safeHttpUrl } from './people'

export interface Directory {
  people: ComputedRef<ChatContact[]>
  loading: ComputedRef<boolean>
  failed: ComputedRef<boolean>
  reload: () => Promise<void>
}

interface DirectoryOptions {
  /** Loads whenever this turns true. */
  when?: () => unknown
  without?: () => readonly string[] | undefined
  /** Asks the server even when the directory is known. */
  fresh?: boolean
}

/** The employees to choose from. */
export function useDirectory({ when, without, fresh = false }: DirectoryOptions = {}): Directory {
  const { data, loading, failed, reload } = useLoader(() => listDirectory(fresh), undefined, { when })
  const people = computed(() => {
    // Built inside the computed, so a reactive change in what `without` reads filters the list
    // again without another load. Without it the set is empty and everybody stays.
    const excluded = new Set(without?.())
    return data.value?.filter(({ userId }) => !excluded.has(userId)) ?? []
  })
  return { people, loading, failed, reload }
}

export async function listDirectory(fresh = false) {
  const contacts = toRaw(await useBusinessChatStore().loadContacts(fresh))
  // Each person is copied, so the added nickname and the checked avatar don't reach the store's
  // own contacts.
  return contacts.map((person) => ({ ...person, nickname: person.name, avatar: safeHttpUrl(person.avatar) }))
}
