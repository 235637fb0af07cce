import { ref, type Ref } from 'vue'
import { useLoader } from '@/composables/useLoader'
import { ProjectStatus } from '@/enums'
import { readStorage, removeStorage, writeStorage } from '@/utils/storage'
import { projectOptions } from './projectOptions'

const KEY = 'pm-plan-project'

export interface ChosenProject {
  projectId: Readonly<Ref<number | null>>
  choose: (id: number | null) => void
  /** For a project that can't be read: the next visit starts with the default one. */
  forget: () => void
}

/** The plan and the costs open on the project last chosen on either; else on the first one that is under way. */
export function useChosenProject(): ChosenProject {
  const projectId = ref(Number(readStorage(KEY, null)) || null)

  useLoader(() => projectOptions(), !projectId.value && {}, {
    onLoaded(options) {
      const first = options.find(({ status }) => status === ProjectStatus.ACTIVE) ?? options[0]
      projectId.value ??= first?.id ?? null
    },
  })

  return {
    projectId,
    choose(id) {
      projectId.value = id
      writeStorage(KEY, id)
    },
    forget: () => removeStorage(KEY),
  }
}
