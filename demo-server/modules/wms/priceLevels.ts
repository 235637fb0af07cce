/*
 * Holds the names of the price columns as one shared list, which is read and saved whole.
 */
import type { PriceLevel } from '../../../src/api/scm/pricing.ts'
import { defineModule } from '../../module.ts'
import { defineState } from '../../state.ts'

/**
 * Makes levels 0 to 8: the first four have names and status 1, the others a numbered name and
 * status 0.
 */
export const priceLevels = defineState<PriceLevel[]>(() => {
  const names = ['零售价', '经销价', '批发价', '大客户价']
  return Array.from({ length: 9 }, (_, level) => ({
    level,
    name: names[level] ?? `批发价 ${level}`,
    status: names[level] ? 1 : 0,
  }))
})

export default defineModule({
  name: 'wms',
  routes({ db, get, put }) {
    get<PriceLevel[]>('/wms/price-level', () => db(priceLevels))
    put<void, PriceLevel[]>(
      '/wms/price-level',
      ({ body }) => {
        // Swaps the contents but keeps the same array, since that array is the stored state.
        db(priceLevels).splice(0, Infinity, ...body)
      },
      { perm: 'wms:material:priceLevel' },
    )
  },
})
