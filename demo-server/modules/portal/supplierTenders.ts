// A supplier learns of the tenders that invite it, and of no bid but its own.
import type { PageResult } from '../../../src/api/client.ts'
import type { PortalBidRequest, PortalTender, PortalTenderRow } from '../../../src/api/portal/portal.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import {
  bidOf,
  placeBid,
  showTenderParts,
  tendersInviting,
  type StoredTender,
} from '../scm/sourcing/tenderBook.ts'
import { oneOf, pick, supplierOf } from './partner.ts'

/**
 * The list, the detail and the bid all start from these tenders, so a tender that does not invite
 * the supplier cannot be opened or bid on by its id.
 */
const tendersOf = (call: Pick<Call, 'db' | 'user' | 'hasRole'>) => tendersInviting(call.db, supplierOf(call))

/**
 * Hides the competition. The count says only whether this supplier has bid, so it is 0 or 1
 * however many bids there are. The award shows only to its winner: if supplier 7 wins, supplier 9
 * gets null, the same as before any award.
 */
const showRow = (tender: StoredTender, supplierId: number): PortalTenderRow => ({
  ...pick(tender, ['id', 'tenderNo', 'title', 'deadline', 'status', 'remark', 'openTime']),
  bidCount: bidOf(tender, supplierId) ? 1 : 0,
  awardSupplierId: tender.awardSupplierId === supplierId ? supplierId : null,
})

export default defineModule({
  name: 'portal',
  partners: true,
  menus: {
    '/portal': [
      {
        id: 15003,
        name: ['招标投标', 'Tenders & Bids'],
        path: 'tender',
        component: 'portal/tender/index',
        icon: 'AuditOutlined',
        perms: 'portal:tender:list',
        roles: ['supplier'],
        buttons: { 'portal:tender:bid': ['投标', 'Bid'] },
      },
    ],
  },

  routes({ db, get, post }) {
    const reading = { perm: 'portal:tender:list' }

    get<PageResult<PortalTenderRow>>(
      '/portal/tender',
      (call) => {
        const rows = tendersOf(call).map((tender) => showRow(tender, supplierOf(call)))
        return toPage(rows.toReversed(), call.query)
      },
      reading,
    )
    get<PortalTender>(
      '/portal/tender/:id',
      (call) => {
        const tender = oneOf(tendersOf(call), call.id)
        const bid = bidOf(tender, supplierOf(call))
        // The bids list holds the supplier's own bid or nothing. The stored bidTime goes out as
        // submitTime.
        return {
          ...showRow(tender, supplierOf(call)),
          items: showTenderParts(db, tender).items,
          bids: bid ? [{ ...pick(bid, ['deliveryDays', 'remark', 'items']), submitTime: bid.bidTime }] : [],
        }
      },
      reading,
    )
    // The supplierId comes after the spread body and so replaces one sent by the client; in the
    // other order a supplier could bid in another's name.
    post<void, PortalBidRequest>(
      '/portal/tender/:id/bid',
      (call) =>
        placeBid(call, oneOf(tendersOf(call), call.id), { ...call.body, supplierId: supplierOf(call) }),
      { perm: 'portal:tender:bid' },
    )
  },
})
