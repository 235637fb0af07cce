import type { StockRow } from '../../../src/api/wms/stock.ts'
import { freeQty, serials, stock, type StoredStock } from '../../books/stockTables.ts'
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { materials } from './catalogue.ts'
import { locations, warehouses } from './places.ts'

export default defineModule({
  name: 'wms',
  codeRules: {
    wms_in: codeRule(['入库单', 'Stock receipt'], 'IN'),
    wms_out: codeRule(['出库单', 'Stock issue'], 'OUT'),
  },
  routes({ db, get, resource }) {
    resource<StoredStock, StockRow & { category: string | null }>('/wms/stock', stock, {
      only: ['list'],
      shared: true,
      search: ['materialCode', 'materialName'],
      defaults: { showZero: 'false' },
      filters: { showZero: (row, value) => value === 'true' || row.qty !== 0 },
      sort: (a, b) =>
        a.materialCode.localeCompare(b.materialCode) || (a.batchNo ?? '').localeCompare(b.batchNo ?? ''),
      show(row) {
        const { code, name, spec, unit, category, batchEnabled, serialEnabled } = db(materials).get(
          row.materialId,
        )
        return {
          ...row,
          materialCode: code,
          materialName: name,
          spec,
          unit,
          category,
          batchEnabled,
          serialEnabled,
          warehouseName: db(warehouses).get(row.warehouseId).name,
          locationCode: db(locations).find(row.locationId)?.code ?? null,
        }
      },
    })

    get<Record<number, number>>('/wms/reservation/free', ({ query: { warehouseId, materialIds = '' } }) =>
      Object.fromEntries(
        materialIds.split(',').map((id) => [id, freeQty(db, Number(id), Number(warehouseId))]),
      ),
    )

    get<string[]>('/wms/stock/serials', ({ query }) =>
      db(serials)
        .rows.filter(
          (piece) =>
            piece.status === 'IN_STOCK' &&
            piece.warehouseId === Number(query.warehouseId) &&
            piece.materialId === Number(query.materialId) &&
            (!query.locationId || piece.locationId === Number(query.locationId)) &&
            (!query.batchNo || piece.batchNo === query.batchNo),
        )
        .map(({ serialNo }) => serialNo),
    )
  },
})
