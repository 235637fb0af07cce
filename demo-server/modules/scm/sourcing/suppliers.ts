// The supplier page, and what only the purchasing documents know of a supplier. The master itself is in `partners.ts`.
import type { SupplierPriceHistoryRow } from '../../../../src/api/scm/partner.ts'
import { Refusal } from '../../../answers.ts'
import { defineModule } from '../../../module.ts'
import type { Database } from '../../../state.ts'
import { purchaseContracts } from '../contracts.ts'
import { orders } from '../orderBook.ts'
import { supplierRemoving } from '../partners.ts'
import { portalUsersOf } from '../portalAccounts.ts'
import { supplierPrices } from '../prices.ts'
import { tradeDocs } from '../tradeBook.ts'
import { editingButtons, purchasingMenu } from './documents.ts'
import { evaluations } from './evaluations.ts'
import { inquiries } from './inquiries.ts'
import { requisitions } from './requisitions.ts'
import { tenders } from './tenderBook.ts'

/**
 * Orders name the supplier as `partnerId` and tenders hold a list of the invited, so both are
 * checked on their own. The rest carry a `supplierId`, with quotes and requisition lines first
 * lifted out of their documents. The status plays no part: a draft or cancelled tender counts as
 * well. A new kind of document that names suppliers has to be added here, or its supplier could be
 * removed from under it.
 */
const isInUse = (db: Database, id: number): boolean =>
  portalUsersOf(db, 'supplier', id).length > 0 ||
  db(orders.purchase).rows.some(({ partnerId }) => partnerId === id) ||
  db(tenders).rows.some(({ supplierIds }) => supplierIds.includes(id)) ||
  [
    ...db(purchaseContracts).rows,
    ...db(supplierPrices).rows,
    ...db(evaluations).rows,
    ...db(inquiries).rows.flatMap(({ quotes }) => quotes),
    ...db(requisitions).rows.flatMap(({ items }) => items),
  ].some(({ supplierId }) => supplierId === id)

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5055,
    name: ['供应商', 'Suppliers'],
    path: 'supplier',
    component: 'scm/supplier/index',
    icon: 'ShopOutlined',
    perms: 'scm:supplier:list',
    // They pay to the supplier's account.
    readers: ['accountant', 'cashier'],
    buttons: { ...editingButtons('supplier'), 'scm:supplier:portal': ['门户账号', 'Portal accounts'] },
  }),
  listeners: [
    supplierRemoving.listen(({ db }, { id, name }) => {
      // Returning lets the removal go ahead; throwing is how a listener objects to it.
      if (!isInUse(db, id)) return
      throw new Refusal(`「${name}」已有业务记录，请改为停用`, `"${name}" is in use; disable it instead`)
    }),
  ],
  routes({ db, get }) {
    // Prices come from purchase receipts, newest first, with the higher id first on the same day.
    // Without a `supplierId` the history covers all suppliers. Without a `materialId` the
    // comparison is with NaN, which equals nothing, and the list is empty.
    get<SupplierPriceHistoryRow[]>(
      '/scm/supplier-price/history',
      ({ query: { materialId, supplierId } }) =>
        db(tradeDocs)
          .rows.filter(
            (doc) => doc.kind === 'purchaseIn' && (!supplierId || doc.partnerId === Number(supplierId)),
          )
          .toSorted((a, b) => b.bizDate.localeCompare(a.bizDate) || b.id - a.id)
          .flatMap(({ items, bizDate, docNo, partnerName: supplierName }) =>
            items
              .filter((line) => line.materialId === Number(materialId))
              .map(({ qty, price, taxRate }) => ({ bizDate, docNo, supplierName, qty, price, taxRate })),
          ),
      { perm: 'scm:supplier:list' },
    )
  },
})
