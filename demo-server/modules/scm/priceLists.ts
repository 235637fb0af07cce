// The pages that keep what `pricing.ts` calculates with.
import type { PriceControl, PriceControlPayload } from '../../../src/api/scm/priceControl.ts'
import type { PriceListEntry, PriceListEntryPayload } from '../../../src/api/scm/priceList.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import type { Row } from '../../state.ts'
import { pricingGroup } from './menuGroups.ts'
import { customers } from './partners.ts'
import { priceControls, priceList } from './pricing.ts'
import { lineMaterial } from './promotions.ts'

/**
 * The price list and the limits share these rights: whoever may edit prices may also edit the
 * limits that apply to them.
 */
const perms = { read: 'scm:price:list', write: 'scm:price:edit' }
const labels = { materialId: ['物料', 'Material'], price: ['单价', 'Price'] } as const

/**
 * The menu has two pages, but only the price list is served below. The calls behind the product
 * prices, with the same `scm:goodsPrice` rights, are in `prices.ts`.
 */
export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      pricingGroup(
        {
          id: 5202,
          name: ['销售价目表', 'Price List'],
          path: 'price-list',
          component: 'scm/priceList/index',
          icon: 'TagOutlined',
          perms: 'scm:price:list',
          roles: ['sales', 'gm'],
          buttons: { 'scm:price:edit': ['维护价格', 'Edit prices'] },
        },
        {
          id: 5203,
          name: ['商品价格', 'Product Prices'],
          path: 'goods-price',
          component: 'scm/goodsPrice/index',
          icon: 'TableOutlined',
          perms: 'scm:goodsPrice:list',
          roles: ['sales', 'gm'],
          buttons: { 'scm:goodsPrice:edit': ['修改', 'Edit'] },
        },
      ),
    ],
  },
  routes({ db, resource }) {
    resource<Row & PriceListEntryPayload, PriceListEntry>('/scm/price-list', priceList, {
      only: ['list', 'create', 'update', 'remove'],
      perms,
      labels,
      required: ['materialId', 'price'],
      search: ['materialCode', 'materialName'],
      filters: { level: ({ customerLevel }, level) => customerLevel === level },
      // Names are looked up at each reading, so they follow the material and the customer. An
      // entry that isn't for one customer has null for the customer's name.
      show: (row) => ({
        ...row,
        ...lineMaterial(db, row.materialId),
        customerName: db(customers).find(row.customerId)?.name ?? null,
      }),
      // A change that leaves out the price counts as 0 here and passes.
      check({ price = 0, validFrom, validTo }) {
        if (price < 0) throw new Refusal('单价不能为负数', 'The price cannot be negative')
        // Either end may be left open. Equal dates pass, too.
        if (validFrom && validTo && validTo < validFrom) {
          throw new Refusal('失效日期不能早于生效日期', 'The price cannot end before it begins')
        }
      },
    })

    // Holds the lowest selling price and the highest purchase price of a material, in one row per
    // material.
    resource<Row & PriceControlPayload, PriceControl>('/scm/price-list/control', priceControls, {
      only: ['list', 'create', 'update', 'remove'],
      perms,
      labels,
      required: ['materialId'],
      search: ['materialCode', 'materialName'],
      show: (row) => ({ ...row, ...lineMaterial(db, row.materialId) }),
      check({ materialId, minSalePrice, maxPurchasePrice }, old) {
        // Tests for null and undefined, so a limit of 0 counts as filled in. It looks at the
        // values sent and not at the old row, so a change has to carry at least one of the limits.
        if (minSalePrice == null && maxPurchasePrice == null) {
          throw new Refusal('最低售价和最高采购价至少填写一项', 'Enter at least one of the two prices')
        }
        // Leaves out the row being changed, which would otherwise be its own duplicate.
        if (db(priceControls).rows.some((row) => row !== old && row.materialId === materialId)) {
          throw new Refusal('该物料已有价格管控', 'This material has its limits already')
        }
      },
    })
  },
})
