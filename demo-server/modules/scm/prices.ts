/*
 * Keeps three sets of prices: those on the materials themselves, those agreed with customers and
 * those agreed with suppliers. The agreements store ids, and the material's names are added when a
 * row is read. A customer's prices are replaced as a whole from the customer's page, while an
 * import merges row by row. Supplier agreements are kept to one per supplier and material, and
 * saving a default one takes that mark from the material's others.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type { SupplierPrice, SupplierPricePayload, SupplierPriceTier } from '../../../src/api/scm/partner.ts'
import type {
  CustomerPrice,
  CustomerPriceExportRow,
  CustomerPricePayload,
  GoodsPrice,
  GoodsPriceChange,
} from '../../../src/api/scm/pricing.ts'
import type { ImportResult, ImportRow } from '../../../src/utils/importRows.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Row } from '../../state.ts'
import { matches, materials, namesOfMaterial } from '../wms/catalogue.ts'
import { customers } from './partners.ts'

type StoredSupplierPrice = Row & SupplierPricePayload
/**
 * The payload doesn't name the customer: it comes from the path, or from the code in an imported
 * row.
 */
type StoredCustomerPrice = Row & CustomerPricePayload & { customerId: number }

/** Every bought material has an agreement with its usual supplier. */
export const supplierPrices = defineTable<StoredSupplierPrice>((db) =>
  db(materials).rows.flatMap(({ id, supplierId, refCost, units }) => {
    // A material without a supplier or a reference cost gets no agreement.
    if (!supplierId || !refCost) return []
    const price = round(refCost * 1.05)
    // The first extra unit gives the minimum quantity, null if there is none. With a cost of 10
    // the price is 10.5. If a pack holds 20 and the material's id is divisible by 5, a tier from
    // 200 pieces costs 9.975.
    const pack = units[0]?.ratio ?? null
    return {
      supplierId,
      materialId: id,
      price,
      taxRate: 13,
      leadDays: 7 + (supplierId % 3) * 4,
      minQty: pack,
      isDefault: 1,
      remark: null,
      validFrom: null,
      validTo: null,
      tiers: pack && id % 5 === 0 ? [{ minQty: pack * 10, price: round(price * 0.95) }] : [],
    }
  }),
)

/** What key accounts have been promised for the goods they buy most. */
export const customerPrices = defineTable<StoredCustomerPrice>((db) => {
  // Goods without a third wholesale price are dropped, since the agreed price is worked out from
  // it.
  const goods = db(materials).rows.filter(
    ({ category, wholesalePrice3 }) => category === 'FINISHED' && wholesalePrice3,
  )
  // Gives a key account every sixth article, shifted by its id: customer 4 gets those at index 2,
  // 8 and so on. A wholesale price of 100 becomes 96.
  return db(customers)
    .rows.filter(({ level }) => level === 'VIP')
    .flatMap(({ id: customerId }) =>
      goods
        .filter((_, index) => (index + customerId) % 6 === 0)
        .map(({ id, wholesalePrice3 }) => ({
          customerId,
          materialId: id,
          price: round(wholesalePrice3! * 0.96),
          taxRate: null,
          remark: null,
        })),
    )
})

/**
 * Four decimals. `toFixed` gives text, hence the conversion back. The seeds above may use this
 * constant because they run after the module has loaded.
 */
const round = (price: number) => Number(price.toFixed(4))

export default defineModule({
  name: 'scm',
  routes({ db, get, post, put, resource }) {
    get<PageResult<GoodsPrice>>(
      '/scm/goods-price',
      ({ query }) => {
        // A filter left empty lets everything through. Templates are never listed.
        const { keyword, category, brand, status } = query
        const found = db(materials).rows.filter(
          (row) =>
            !row.isTemplate &&
            matches(row, keyword) &&
            (!category || row.category === category) &&
            (!brand || row.brand === brand) &&
            (!status || row.status === Number(status)),
        )
        // Finished goods come first. The sort is stable, so within both groups the order of the
        // catalogue remains, and it happens before the cut into pages.
        const isSold = (row: GoodsPrice) => Number(row.category === 'FINISHED')
        return toPage<GoodsPrice>(
          found.toSorted((a, b) => isSold(b) - isSold(a)),
          query,
        )
      },
      { perm: 'scm:goodsPrice:list' },
    )
    put<number, GoodsPriceChange[]>(
      '/scm/goods-price',
      ({ body }) => {
        // Changes only the fields that were sent with the id; the answer is the number of entries,
        // not of changed prices.
        for (const { id, ...prices } of body) db(materials).update(id, prices)
        return body.length
      },
      { perm: 'scm:goodsPrice:edit' },
    )

    const ofCustomer = (id: number) => db(customerPrices).rows.filter((row) => row.customerId === id)
    const readingCustomers = { perm: 'scm:customer:list' }
    get<CustomerPrice[]>(
      '/scm/customer/:id/prices',
      ({ id }) => ofCustomer(id).map((row) => ({ ...row, ...namesOfMaterial(db, row.materialId) })),
      readingCustomers,
    )
    put<void, CustomerPricePayload[]>(
      '/scm/customer/:id/prices',
      ({ id: customerId, body }) => {
        // The body is the complete new list: a price that it leaves out is gone, and those that
        // stay get new rows. The old ids are collected before anything is removed.
        db(customerPrices).remove(ofCustomer(customerId).map(({ id }) => id))
        for (const price of body) db(customerPrices).insert({ ...price, customerId })
      },
      { perm: 'scm:customer:edit' },
    )
    get<CustomerPriceExportRow[]>(
      '/scm/customer-price/export',
      ({ query: { customerId, keyword } }) =>
        db(customerPrices).rows.flatMap((row) => {
          const { code, name } = db(customers).get(row.customerId)
          // A customer's id beats the keyword, which is looked for in the customer's code and name
          // and not in the material's.
          const isWanted = customerId ? row.customerId === Number(customerId) : isFound(keyword, code, name)
          return isWanted
            ? { ...row, ...namesOfMaterial(db, row.materialId), customerCode: code, customerName: name }
            : []
        }),
      readingCustomers,
    )
    post<ImportResult, { rows: ImportRow[] }>(
      '/scm/customer-price/import',
      ({ body: { rows }, say }) => {
        // Resolves both codes for all rows first, so that the errors can be reported together. A
        // row with neither known names the customer only.
        const found = rows.map(({ rowNum, data }) => ({
          rowNum,
          data: data as unknown as CustomerPricePayload,
          customer: db(customers).rows.find(({ code }) => code === data.customerCode),
          material: db(materials).rows.find(({ code }) => code === data.materialCode),
        }))
        const errors = found
          .filter(({ customer, material }) => !customer || !material)
          .map(({ rowNum, customer }) => ({
            rowNum,
            message: customer ? say('物料不存在', 'No such material') : say('客户不存在', 'No such customer'),
          }))
        // One bad row stops the whole import before anything is written.
        if (errors.length) return { imported: 0, errors }
        for (const { data, customer, material } of found) {
          const key = { customerId: customer!.id, materialId: material!.id }
          // Looked up anew for each row, so a second row for the same customer and material
          // updates what the first has just inserted: the last one wins.
          const old = ofCustomer(key.customerId).find((row) => row.materialId === key.materialId)
          // A tax rate or remark missing from the sheet keeps its old value, but an explicit null
          // clears it. The price is always taken from the row.
          const { price, taxRate = old?.taxRate ?? null, remark = old?.remark ?? null } = data
          if (old) Object.assign(old, { price, taxRate, remark })
          else db(customerPrices).insert({ ...key, price, taxRate, remark })
        }
        return { imported: rows.length, errors }
      },
      { perm: 'scm:customer:edit' },
    )

    const showAgreement = (row: StoredSupplierPrice): SupplierPrice => ({
      ...row,
      ...namesOfMaterial(db, row.materialId),
    })
    // The form of an order takes its prices from them.
    get<SupplierPrice[]>(
      '/scm/supplier-price/supplier/:id',
      ({ id }) =>
        db(supplierPrices)
          .rows.filter(({ supplierId }) => supplierId === id)
          .map(showAgreement),
      { perm: ['scm:supplier:list', 'scm:purchase:add', 'scm:purchase:edit'] },
    )
    get<SupplierPriceTier[]>('/scm/supplier-price/:id/tiers', ({ id }) => db(supplierPrices).get(id).tiers, {
      perm: 'scm:supplier:list',
    })
    resource('/scm/supplier-price', supplierPrices, {
      perms: { read: 'scm:supplier:list', write: 'scm:supplier:edit' },
      search: ['materialCode', 'materialName'],
      show: showAgreement,
      check(values, old) {
        // A change may send just some fields, so the pair is completed from the old row before
        // looking for a twin.
        const { supplierId, materialId } = { ...old, ...values }
        const twin = db(supplierPrices).rows.find(
          (row) => row !== old && row.supplierId === supplierId && row.materialId === materialId,
        )
        if (twin) {
          throw new Refusal('该供应商已有此物料的价格', 'The supplier already has a price for this material')
        }
        // A tier's quantity can't be 0, but its price can. A change that doesn't send tiers skips
        // this.
        if (values.tiers?.some(({ minQty, price }) => !minQty || price == null)) {
          throw new Refusal('每个阶梯都要填写数量和单价', 'Every tier needs a quantity and a price')
        }
        if (values.validFrom && values.validTo && values.validTo < values.validFrom) {
          throw new Refusal('有效期的结束不能早于开始', 'The validity cannot end before it begins')
        }
      },
      // A material has at most one default supplier after saving a default. Saving a row without
      // the mark touches no others, so a material may also end up with none.
      saved(saved) {
        if (!saved.isDefault) return
        for (const row of db(supplierPrices).rows) {
          if (row !== saved && row.materialId === saved.materialId) row.isDefault = 0
        }
      },
    })
  },
})
