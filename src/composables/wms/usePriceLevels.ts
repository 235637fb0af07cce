import { computed, readonly, shallowRef, type ComputedRef, type Ref } from 'vue'
import { listPriceLevels, type PriceLevel } from '@/api/scm/pricing'
import { PRICE_LEVEL_FIELDS, type PriceLevelField } from '@/api/wms/material'
import { STATUS_ENABLED } from '@/utils/constants'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'

export interface NamedPriceLevel extends PriceLevel {
  /** The material's field that holds the price. */
  field: PriceLevelField
}

interface PriceLevels {
  levels: Readonly<Ref<readonly NamedPriceLevel[]>>
  /** Those in use; the prices of the others stay stored. */
  enabledLevels: ComputedRef<readonly NamedPriceLevel[]>
  levelName: (level: number) => string
  /** The latest load, for those who need the names before they show anything. */
  ready: () => Promise<readonly NamedPriceLevel[]> | undefined
}

const levels = shallowRef<readonly NamedPriceLevel[]>([])
let loading: Promise<readonly NamedPriceLevel[]> | undefined

/** The company's sales price columns, one list for all open pages. */
export function usePriceLevels(): PriceLevels {
  // The failure has been shown; the next page that needs the levels tries again.
  if (!loading) loadPriceLevels().catch(() => undefined)
  return {
    levels: readonly(levels) as Readonly<Ref<readonly NamedPriceLevel[]>>,
    enabledLevels: computed(() => levels.value.filter(({ status }) => status === STATUS_ENABLED)),
    levelName: (level) => levels.value.find((each) => each.level === level)?.name ?? '',
    ready: () => loading,
  }
}

export function loadPriceLevels(): Promise<readonly NamedPriceLevel[]> {
  forgetFailedLoad(loadPriceLevels)
  const load = listPriceLevels()
    .then((list) => {
      const named = list.map((level) => ({ ...level, field: PRICE_LEVEL_FIELDS[level.level]! }))
      // A slow answer from before a change must not bring the old names back.
      if (loading === load) levels.value = named
      return named
    })
    .catch((error: unknown) => {
      if (loading === load) {
        loading = undefined
        noteFailedLoad(loadPriceLevels, loadPriceLevels)
      }
      throw error
    })
  loading = load
  return load
}
