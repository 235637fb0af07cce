import { listProjectOptions, type ProjectOption } from '@/api/pm/project'
import { rowsOf } from '@/composables/listAnswer'
import { cache } from '@/utils/cache'

/** The selects of a page and what it opens with ask together, and need one answer. */
export const projectOptions = (mine = false): Promise<ProjectOption[]> =>
  cache(`projects-${mine}`, async () => rowsOf(await listProjectOptions(mine || undefined)), 1000)
