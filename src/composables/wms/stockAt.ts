import { listStock, type StockQuery, type StockRow } from '@/api/wms/stock'
import { allPages } from '@/composables/listAnswer'

/** All that lies there: what is chosen or calculated from one page of it would take the rest for nothing. */
export const stockAt = (place: StockQuery): Promise<StockRow[]> =>
  allPages((page) => listStock({ ...place, ...page }))
