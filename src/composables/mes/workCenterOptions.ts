import { listWorkCenterOptions } from '@/api/mes/workCenter'
import { cache } from '@/utils/cache'

/** The operations of a routing, or a page and its selects, ask together and need one answer. */
export const workCenterOptions = () => cache('work-centers', listWorkCenterOptions, 1000)
