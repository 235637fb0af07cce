/*
 * Connects the quotation book to the rest of the program: menu, number rule, approval process,
 * demo history, routes and dashboard. The routes look quotations up within the caller's data scope
 * and hand them to the book, which checks the status and makes the change. Two listeners work the
 * other way: one reopens a quotation when its order is removed, the other adds quoted prices to a
 * price reference. The history plays the same book functions through, so demo quotations obey the
 * same rules as those entered by users.
 */
import type { PriceHistoryRow } from '../../../src/api/scm/pricing.ts'
import type { QuotationPayload, QuotationRow } from '../../../src/api/scm/quotation.ts'
import type { Actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { isFound } from '../../search.ts'
import { announce } from '../../signals.ts'
import type { Story } from '../../story.ts'
import { warehouseIds } from '../wms/places.ts'
import { approver, flow, head } from '../workflow/design.ts'
import { approveFully } from '../workflow/start.ts'
import { pricingGroup } from './menuGroups.ts'
import { orderFallsDue, orderRemoved, submitOrder } from './orderBook.ts'
import { customers } from './partners.ts'
import { priceReferenceAsked } from './priceReference.ts'
import { materialByCode } from './pricing.ts'
import { lineMaterial } from './promotions.ts'
import {
  draftQuotation,
  editQuotation,
  loseQuotation,
  orderQuotation,
  quotations,
  removeQuotation,
  submitQuotation,
  type StoredQuotation,
} from './quotationBook.ts'

/**
 * Material codes the demo quotations choose from; each has to exist, as `quote` looks it up for
 * its id.
 */
const GOODS = ['THA-100', 'THA-110', 'VAC-020', 'VAC-025', 'THB-200', 'RLM-404']
const LOST_REASONS = ['价格高于竞争对手', '项目暂缓', '交期不能满足']

/**
 * Shared by the list filter and the dashboard count, so both mean the same quotations. Today and
 * the seventh day from now are both included.
 */
const endsSoon = ({ status, validTo }: Pick<QuotationRow, 'status' | 'validTo'>) =>
  status === 'APPROVED' && validTo !== null && validTo >= day() && validTo <= day(7)

/**
 * Three codes are picked and the Set drops repeats, so a quotation has one to three lines with no
 * material twice. No price is given, so each line takes the default one.
 */
function quote({ db, pick, between }: Story, by: Actor, validDays = 30): StoredQuotation {
  return draftQuotation(by, {
    customerId: pick([1, 2, 3, 4, 5, 7, 8, 11, 12]),
    validTo: day(validDays),
    remark: '含税含运费，款到发货',
    items: [...new Set([pick(GOODS), pick(GOODS), pick(GOODS)])].map((code) => ({
      materialId: materialByCode(db, code).id,
      qty: between(1, 6) * 20,
    })),
  })
}

/**
 * Needs an APPROVED quotation, otherwise `orderQuotation` refuses. The order is then submitted and
 * fully approved, and eight days later it is announced as due in full, with a share of 1.
 */
function win({ after }: Story, by: Actor, quotation: StoredQuotation): void {
  const order = orderQuotation(by, quotation, { warehouseId: warehouseIds.finished, deliveryDate: day(10) })
  submitOrder(by, 'sales', order)
  approveFully(by.db, order)
  after(8, 'sell', 'warehouse', (then) => announce(then, orderFallsDue, { kind: 'sales', order, share: 1 }))
}

/** The newest first. */
function quotedPrices(call: Call): PriceHistoryRow[] {
  const { db, query } = call
  const { materialId, keyword, start, end } = query
  // For a purchase the partner asked about is not a customer, so 0 switches the customer filter
  // off and all customers' quotations count. A missing partner id becomes NaN, which does the
  // same.
  const partnerId = query.kind === 'PURCHASE' ? 0 : Number(query.partnerId)
  // Only quotations the caller may see are used, and drafts are left out. Dates compare as text:
  // an empty start lies before every date, and '9' sorts after any year that begins with 1 or 2.
  return seenBy(call)(quotations)
    .rows.filter(
      ({ status, quoteDate }) =>
        status !== 'DRAFT' && quoteDate >= (start || '') && quoteDate <= (end || '9'),
    )
    .filter(({ customerId }) => !partnerId || customerId === partnerId)
    .flatMap(({ customerId, quoteDate: bizDate, quoteNo: docNo, items }) => {
      const { code: partnerCode, name: partnerName } = db(customers).get(customerId)
      // Each matching line gives its own row, so a quotation with the same material on two lines
      // appears twice.
      return items
        .filter((line) => line.materialId === Number(materialId))
        .map(({ qty, price, amount, remark }) => {
          return { partnerCode, partnerName, bizDate, docNo, qty, price, amount, remark }
        })
    })
    .filter(({ partnerCode, partnerName }) => isFound(keyword, partnerCode, partnerName))
    .toSorted((a, b) => b.bizDate.localeCompare(a.bizDate))
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      pricingGroup({
        id: 5201,
        name: ['销售报价', 'Sales Quotations'],
        path: 'quotation',
        component: 'scm/quotation/index',
        icon: 'FileTextOutlined',
        perms: 'scm:quotation:list',
        roles: ['sales', 'gm'],
        buttons: {
          'scm:quotation:add': ['新增', 'Add'],
          'scm:quotation:edit': ['修改', 'Edit'],
          'scm:quotation:remove': ['删除', 'Delete'],
          'scm:quotation:order': ['转销售订单', 'Convert to order'],
        },
      }),
    ],
  },
  codeRules: { scm_quotation: codeRule(['销售报价', 'Quotations'], 'QT') },
  processes: [
    {
      key: 'scm_quotation',
      name: '销售报价审批',
      category: 'SALES',
      icon: 'FileTextOutlined',
      document: '报价单',
      perm: 'scm:quotation:list',
      variables: [
        { field: 'customerName', label: '客户', type: 'INPUT' },
        { field: 'validTo', label: '有效期至', type: 'DATE' },
        { field: 'totalAmount', label: '报价金额', type: 'NUMBER' },
        { field: 'wholeDiscount', label: '整单优惠', type: 'NUMBER' },
        { field: 'remark', label: '备注', type: 'TEXTAREA' },
      ],
      unpublished: true,
      flow: flow(approver('销售主管审批', head())),
    },
  ],
  listeners: [
    orderRemoved.listen(({ db }, { kind, order }) => {
      // For other kinds of order `source` is false and nothing happens. A sales order that came
      // from a quotation sets it back to APPROVED, so it can be ordered again while still valid.
      const source = kind === 'sales' && db(quotations).rows.find(({ orderId }) => orderId === order.id)
      if (source) Object.assign(source, { status: 'APPROVED', orderId: null, orderNo: null })
    }),
    priceReferenceAsked.listen((_, { call, reference }) => {
      // Without the permission the field is left untouched, so the caller's reference carries no
      // quoted prices from here.
      if (call.can('scm:quotation:list')) reference.quotations = quotedPrices(call)
    }),
  ],

  history(story) {
    const { every, on, after, pick } = story
    // Odd turns are lost after 20 days, even ones won after 4, well inside the default 30 days of
    // validity. Nothing here approves the quotation separately, so winning depends on
    // `submitQuotation` having approved it at once.
    every(24, 'sell', 'sales', (by, turn) => {
      const quotation = quote(story, by)
      submitQuotation(by, quotation)
      if (turn % 2) after(20, 'sell', 'sales', () => loseQuotation(quotation, pick(LOST_REASONS)))
      else after(4, 'sell', 'sales', (then) => win(story, then, quotation))
    })
    // With 15 days of validity this one ends on day -3 and has expired by today. The next ends on
    // day 5, inside the seven days of `endsSoon`. The last stays a draft.
    on(-18, 'sell', 'sales', (by) => submitQuotation(by, quote(story, by, 15)))
    on(-10, 'sell', 'sales', (by) => submitQuotation(by, quote(story, by, 15)))
    on(0, 'sell', 'sales', (by) => quote(story, by))
  },

  routes({ db, post, put, del, resource }) {
    const path = '/scm/quotation'
    // Every change by id goes through this lookup, which keeps it within the caller's data scope.
    // Deleting passes each id itself; the other routes use the one in the path.
    const quotationOf = (call: Call<unknown>, id = call.id) => seenBy(call)(quotations).get(id)
    const needs = (action: string) => ({ perm: `scm:quotation:${action}` })

    resource<StoredQuotation, QuotationRow>(path, quotations, {
      only: ['list', 'get'],
      perms: 'scm:quotation',
      search: ['quoteNo', 'customerName'],
      filters: { endsSoon: (row, value) => value !== 'true' || endsSoon(row) },
      // The lines are left out of list rows and come back through `detail`. The customer's name is
      // read afresh, so a renamed customer shows its current name instead of the stored one.
      show: ({ items: _items, flowInstanceId, ...row }): QuotationRow => ({
        ...row,
        customerName: db(customers).get(row.customerId).name,
        flowInstanceId: flowInstanceId?.toString() ?? null,
      }),
      detail: ({ items }) => ({
        items: items.map((line) => ({ ...line, ...lineMaterial(db, line.materialId) })),
      }),
    })
    post<number, QuotationPayload>(path, (call) => draftQuotation(call, call.body).id, needs('add'))
    put<void, QuotationPayload>(
      `${path}/:id`,
      (call) => editQuotation(call, quotationOf(call), call.body),
      needs('edit'),
    )
    del(
      `${path}/:ids`,
      (call) => call.ids.forEach((id) => removeQuotation(call, quotationOf(call, id))),
      needs('remove'),
    )
    post<boolean>(`${path}/:id/submit`, (call) => submitQuotation(call, quotationOf(call)), needs('edit'))
    post(`${path}/:id/lose`, (call) => loseQuotation(quotationOf(call), call.query.reason), needs('edit'))
    post<number>(
      `${path}/:id/to-order`,
      (call) => {
        // Query values arrive as text. A missing or empty warehouse turns into NaN or 0, and `||`
        // makes either of them null.
        const { warehouseId, deliveryDate } = call.query
        return orderQuotation(call, quotationOf(call), {
          warehouseId: Number(warehouseId) || null,
          deliveryDate,
        }).id
      },
      needs('order'),
    )
  },

  dashboard(call) {
    const { can, say } = call
    // The card is for those who can turn quotations into orders; others get none.
    if (!can('scm:quotation:order')) return {}
    return {
      todos: [
        {
          module: say('采购与销售', 'Purchasing & Sales'),
          title: say('7 天内到期的报价', 'Quotations ending within 7 days'),
          count: seenBy(call)(quotations).rows.filter(endsSoon).length,
          level: 'normal',
          link: '/scm/quotation?endsSoon=1',
        },
      ],
    }
  },
})
