import { listProjectOptions, type ProjectOption } from '@/api/pm/project'
import { cache } from '@/utils/cache'

/** The selects of a page and what it opens with ask together, and need one answer. */
export const projectOptions = (mine = false): Promise<ProjectOption[]> =>
  cache(`projects-${mine}`, () => listProjectOptions(mine || undefined), 1000)
