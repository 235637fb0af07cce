/*
 * Keeps warehouses and the locations inside them, and proposes locations for incoming goods. Both
 * resources consult the stock table before a deletion, and deleting a warehouse takes its
 * locations along. The putaway route only answers with proposals: it reads locations and stock and
 * writes neither, so the same request gives the same answer until one of them changes.
 */
import type { Location, LocationOption, PutawayRequest } from '../../../src/api/wms/location.ts'
import type { Warehouse, WarehouseOption } from '../../../src/api/wms/warehouse.ts'
import { Refusal } from '../../answers.ts'
import { stock } from '../../books/stockTables.ts'
import { defineModule } from '../../module.ts'
import { bySort } from '../../state.ts'
import { masterDataGroup } from './menuGroups.ts'
import { locations, warehouses } from './places.ts'

const labels = {
  code: ['编码', 'Code'],
  name: ['名称', 'Name'],
} as const

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      masterDataGroup(
        {
          id: 138,
          name: ['仓库档案', 'Warehouses'],
          path: 'warehouse',
          component: 'wms/warehouse/index',
          icon: 'HomeOutlined',
          perms: 'wms:warehouse:list',
          roles: ['warehouse'],
          buttons: {
            'wms:warehouse:add': ['新增仓库', 'Add warehouses'],
            'wms:warehouse:edit': ['修改仓库', 'Edit warehouses'],
            'wms:warehouse:remove': ['删除仓库', 'Delete warehouses'],
          },
        },
        {
          id: 4901,
          name: ['库位管理', 'Locations'],
          path: 'location',
          component: 'wms/location/index',
          icon: 'EnvironmentOutlined',
          perms: 'wms:location:list',
          roles: ['warehouse'],
          buttons: {
            'wms:location:add': ['新增库位', 'Add locations'],
            'wms:location:edit': ['修改库位', 'Edit locations'],
            'wms:location:remove': ['删除库位', 'Delete locations'],
          },
        },
      ),
    ],
  },

  routes({ db, post, resource }) {
    resource<Warehouse>('/wms/warehouse', warehouses, {
      perms: 'wms:warehouse',
      labels,
      required: ['code', 'name'],
      unique: ['code'],
      search: ['code', 'name'],
      sort: bySort,
      option: ({ id, code, name, type }): WarehouseOption => ({ id, code, name, type }),
      check(values, old) {
        // Only a new warehouse gets the default status; an edit that leaves it out is not filled
        // in.
        if (!old) values.status ??= 1
      },
      removing({ id, name }) {
        if (db(stock).rows.some(({ warehouseId, qty }) => warehouseId === id && qty)) {
          throw new Refusal(`仓库「${name}」还有库存，不能删除`, `Warehouse "${name}" still holds stock`)
        }
        // Reached only when no slot holds a quantity. A slot that has gone back to zero still
        // blocks the deletion, with a message of its own.
        if (db(stock).rows.some(({ warehouseId }) => warehouseId === id)) {
          throw new Refusal(
            `仓库「${name}」已有库存流水，不能删除`,
            `Warehouse "${name}" has stock movements`,
          )
        }
      },
      removed({ id }) {
        // Locations left behind would point to a warehouse that is gone, and `show` below reads
        // the name of that warehouse.
        const own = db(locations).rows.filter(({ warehouseId }) => warehouseId === id)
        db(locations).remove(own.map((location) => location.id))
      },
    })

    resource('/wms/location', locations, {
      perms: 'wms:location',
      labels,
      required: ['warehouseId', 'code'],
      search: ['code', 'name'],
      sort: (a, b) =>
        a.warehouseId - b.warehouseId ||
        (a.zone ?? '').localeCompare(b.zone ?? '') ||
        a.sort - b.sort ||
        a.code.localeCompare(b.code),
      show: (row): Location => ({ ...row, warehouseName: db(warehouses).get(row.warehouseId).name }),
      option: ({ id, code, name }): LocationOption => ({ id, code, name }),
      check(values, old) {
        if (!old) values.status ??= 1
        // An edit may send only some of the fields, so the stored ones fill the gaps before the
        // pair of warehouse and code is compared. The same code may occur in different warehouses.
        const { warehouseId, code } = { ...old, ...values }
        const twin = db(locations).rows.find((row) => row.warehouseId === warehouseId && row.code === code)
        // The row being edited finds itself as its twin, which is no clash.
        if (twin && twin !== old) {
          throw new Refusal(`该仓库已有库位 ${code}`, `This warehouse already has a location ${code}`)
        }
      },
      removing({ id, code }) {
        // Slots at zero do not block here, unlike for a warehouse. Rows that still name the
        // location then show null as its code, through locationCode.
        if (db(stock).rows.some(({ locationId, qty }) => locationId === id && qty)) {
          throw new Refusal(`库位 ${code} 还有库存，不能删除`, `Location ${code} still holds stock`)
        }
      },
    })

    /** Beside goods of the same kind, else on an empty shelf. */
    post<{ locationId?: number }[], PutawayRequest>('/wms/location/putaway', ({ body }) => {
      const shelves = db(locations).rows.filter(
        ({ warehouseId, locType, status }) =>
          warehouseId === body.warehouseId && status === 1 && (locType === 'STORAGE' || locType === 'PICK'),
      )
      const held = db(stock).rows.filter(({ qty }) => qty > 0)
      const taken = new Set(held.map(({ locationId }) => locationId))
      // With shelves A, B and C and material 1 on A, lines for materials 1, 9 and 9 get A, B and
      // C; one more line for 9 gets no location. The answers are in the order of the lines.
      return body.lines.map(({ materialId }) => {
        const beside = shelves.find(({ id }) =>
          held.some((row) => row.locationId === id && row.materialId === materialId),
        )
        const shelf = beside ?? shelves.find(({ id }) => !taken.has(id))
        // Marks the shelf as used for the lines that follow, so two lines without a match do not
        // share an empty one.
        if (shelf) taken.add(shelf.id)
        return { locationId: shelf?.id }
      })
    })
  },
})
