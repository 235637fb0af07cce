import type { Loader } from '@/composables/useLoader'
import { isSameContent } from '@/utils/sameContent'

/** For the `recheck` of a form that shows it: reads it again and answers whether the user has seen it all. */
export async function isAsShown<Data>({ data, reload, failed, error }: Loader<Data>): Promise<boolean> {
  const shown = data.value
  await reload()
  if (failed.value) throw error.value
  return isSameContent(data.value, shown)
}
