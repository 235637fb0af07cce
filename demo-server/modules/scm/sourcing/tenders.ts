/*
 * Plugs tendering into the demo server: its menu, number rule, seeded history, routes and
 * dashboard entries. The rules of a tender's life sit in tenderBook; the handlers here look up the
 * row, pass it on with the caller or the database, and name the permission needed. A tender runs
 * from draft through publishing, bids and opening to the award, and the seeds take these steps in
 * that order through the same functions as the routes. Tenders also hold the number of an order,
 * which the listener clears when that order is removed.
 */
import type { TenderAward, TenderPayload, TenderRow } from '../../../../src/api/scm/tender.ts'
import type { Actor } from '../../../access.ts'
import { day } from '../../../clock.ts'
import { defineModule } from '../../../module.ts'
import { round2 } from '../../../money.ts'
import { codeRule } from '../../../numbers.ts'
import { materials } from '../../wms/catalogue.ts'
import { warehouseIds } from '../../wms/places.ts'
import { orderRemoved, orders } from '../orderBook.ts'
import { editingButtons, expectStatus, purchasingMenu, seeThrough, usualLots } from './documents.ts'
import {
  awardTender,
  canBeOpened,
  cancelTender,
  draftTender,
  editTender,
  openBids,
  placeBid,
  publishTender,
  showTenderParts,
  showTenderRow,
  tenders,
  type BidInput,
  type StoredTender,
} from './tenderBook.ts'

/**
 * Keeps the routes on the prefix used by the menu: needs('edit') gives the permission
 * scm:tender:edit.
 */
const needs = (action: string) => ({ perm: `scm:tender:${action}` })

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5053,
    name: ['招标采购', 'Tenders'],
    path: 'tender',
    component: 'scm/tender/index',
    icon: 'AuditOutlined',
    perms: 'scm:tender:list',
    buttons: { ...editingButtons('tender'), 'scm:tender:award': ['开标定标', 'Open and award'] },
  }),
  codeRules: { scm_tender: codeRule(['招标', 'Tender'], 'TD') },
  records: { scm_tender: ['/scm/tender', 'scm:tender:edit'] },
  listeners: [
    orderRemoved.listen(({ db }, { order }) => {
      // Orders from other sources are passed over without a scan of the tenders.
      if (order.source !== 'TENDER') return
      for (const tender of db(tenders).rows) if (tender.orderNo === order.orderNo) tender.orderNo = null
    }),
  ],

  history(story) {
    const { db, on } = story
    const draft = (by: Actor, title: string, codes: string[], supplierIds: number[]) => {
      const terms = { deadline: `${day(7)} 17:00:00`, remark: '报价含税含运费，货到验收后付款。' }
      return draftTender(by, { ...terms, title, supplierIds, items: usualLots(db, codes, day(30)) })
    }
    // Publishes the tender and then bids for each bidder. A shorter list of bidders leaves the
    // other invited suppliers without a bid.
    function collectBids(by: Actor, tender: StoredTender, bidders = tender.supplierIds): StoredTender {
      publishTender(db, tender)
      bidders.forEach((supplierId, turn) => {
        // The factor goes round in steps of 3%: on the first line the bidders ask 1.00, 1.03 and
        // 1.06 times the reference cost, on the second 1.03, 1.06 and 1.00, so no one is cheapest
        // throughout.
        const items = tender.items.map(({ id, materialId }, index) => ({
          tenderItemId: id,
          price: round2(db(materials).get(materialId).refCost! * (1 + ((turn + index) % 3) * 0.03)),
        }))
        placeBid(by, tender, { supplierId, items, deliveryDays: 10 + turn * 5 })
      })
      return tender
    }

    on(-55, 'buy', 'buyer', (by) => {
      const tender = collectBids(by, draft(by, '主控芯片集中采购', ['MCU-002'], [1, 10]))
      openBids(db, tender)
      // The reason holds for supplier 1, who bids first: the plain reference cost and 10 days,
      // against 3% more and 15 days.
      const award = { target: 'ORDER', warehouseId: warehouseIds.raw, reason: '总价最低，交期最短' } as const
      awardTender(by, tender, { ...award, supplierId: 1 })
      // Takes the newest purchase order to be the one the award has just made, so nothing may
      // place another in between.
      seeThrough(story, by, db(orders.purchase).rows.at(-1)!)
    })
    on(-9, 'buy', 'buyer', (by) => draft(by, '包装改版配套电机', ['MOT-002'], [6, 15]))
    // One of the three invited suppliers has bid, and the bids stay unopened.
    on(-3, 'buy', 'buyer', (by) =>
      collectBids(by, draft(by, '下半年芯片框架招标', ['MCU-001', 'MCU-002', 'MCU-003'], [1, 10, 17]), [10]),
    )
    on(-2, 'buy', 'buyer', (by) =>
      openBids(db, collectBids(by, draft(by, '同步电机年度招标', ['MOT-001', 'MOT-002'], [6, 13, 15]))),
    )
  },

  routes({ db, post, put, resource }) {
    const table = db(tenders)
    resource<StoredTender, TenderRow>('/scm/tender', tenders, {
      only: ['list', 'get', 'remove'],
      perms: 'scm:tender',
      search: ['tenderNo', 'title'],
      filters: { canOpen: ({ id }, value) => value !== 'true' || canBeOpened(table.get(id)) },
      show: (tender) => showTenderRow(db, tender),
      detail: (tender) => showTenderParts(db, tender),
      // Removal is for drafts; a tender that has gone further has the cancel action instead.
      removing: (tender) => expectStatus(tender, 'DRAFT'),
      actions: {
        publish: (tender) => publishTender(db, tender),
        cancel: (tender) => cancelTender(db, tender),
      },
    })
    post<number, TenderPayload>('/scm/tender', (call) => draftTender(call, call.body).id, needs('add'))
    put<void, TenderPayload>(
      '/scm/tender/:id',
      ({ id, body }) => editTender(db, table.get(id), body),
      needs('edit'),
    )
    // Staff enter bids on a supplier's behalf under the edit permission, while opening and
    // awarding need a separate one.
    post<void, BidInput>(
      '/scm/tender/:id/bid',
      (call) => placeBid(call, table.get(call.id), call.body),
      needs('edit'),
    )
    post('/scm/tender/:id/open', ({ id }) => openBids(db, table.get(id)), needs('award'))
    post<void, TenderAward>(
      '/scm/tender/:id/award',
      (call) => awardTender(call, table.get(call.id), call.body),
      needs('award'),
    )
  },

  dashboard({ db, can, say }) {
    // Both entries lead to work that needs the award permission, so others get none.
    if (!can('scm:tender:award')) return {}
    const todo = (title: string, isDue: (tender: StoredTender) => boolean, filter: string) => ({
      module: say('采购与销售', 'Purchasing & Sales'),
      title,
      count: db(tenders).rows.filter(isDue).length,
      level: 'normal' as const,
      link: `/scm/tender?${filter}`,
    })
    return {
      todos: [
        todo(say('待开标的招标', 'Tenders to open'), canBeOpened, 'canOpen=1'),
        todo(say('待定标的招标', 'Tenders to award'), ({ status }) => status === 'OPENED', 'status=OPENED'),
      ],
    }
  },
})
