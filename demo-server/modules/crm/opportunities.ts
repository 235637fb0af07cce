/*
 * Registers the opportunity part of the crm module: its menu page, code rule, dashboard to-do,
 * event listeners and HTTP routes. Requests for one opportunity fetch the row through the caller's
 * data scope and pass it to opportunityBook, which makes the changes and the checks, while list,
 * get and remove go through the generic resource with the hooks given here. Two signals from the
 * scm side keep the link to a sales order current: an ordered quotation sets it and a removed
 * order clears it. Stored rows hold ids, so the names a client sees are looked up each time a row
 * is shown.
 */
import type { OpportunityItem, OpportunityRow } from '../../../src/api/crm/opportunity.ts'
import type { OpportunityStage } from '../../../src/enums.ts'
import { userName } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { announce } from '../../signals.ts'
import { orderRemoved } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'
import { lineMaterial } from '../scm/promotions.ts'
import { quotationOrdered, quotations } from '../scm/quotationBook.ts'
import { joinContract } from './contractBook.ts'
import { isAbout, onlyMine, removeFollowups } from './followups.ts'
import { salesGroup } from './menuGroups.ts'
import {
  changeStage,
  editOpportunity,
  isOpen,
  lineAmount,
  nameOrder,
  openOpportunity,
  orderOpportunity,
  type OpportunityInput,
} from './opportunityBook.ts'
import { campaigns, contacts, opportunities, opportunityRemoving, type StoredOpportunity } from './tables.ts'

/**
 * Dates are compared as text, so one expected today is not late yet. A won or lost opportunity and
 * one without a date are not late either.
 */
const isLate = (row: Pick<OpportunityRow, 'stage' | 'expectedDate'>) =>
  isOpen(row) && Boolean(row.expectedDate) && row.expectedDate! < day()

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      salesGroup({
        id: 9003,
        name: ['商机', 'Opportunities'],
        path: 'opportunity',
        component: 'crm/opportunity/index',
        icon: 'RiseOutlined',
        perms: 'crm:opp:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:opp:add': ['新增', 'Add'],
          'crm:opp:edit': ['修改', 'Edit'],
          'crm:opp:order': ['生成销售订单', 'Create sales order'],
          'crm:opp:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  codeRules: { crm_opp: codeRule(['商机', 'Opportunities'], 'OP') },
  records: { crm_opp: ['/crm/opportunity', 'crm:opp:edit'] },
  listeners: [
    // An order from one of its quotations is the opportunity's one order.
    quotationOrdered.listen((by, { quotation, order }) => {
      // The lookup may find nothing, which nameOrder accepts, and joinContract runs in either
      // case.
      nameOrder(by.db(opportunities).find(quotation.opportunityId), order)
      joinContract(by, order)
    }),
    orderRemoved.listen(({ db }, { kind, order }) => {
      // Ids are matched before the kind is known, so the test below keeps an order of another kind
      // with an equal id from clearing the link. Once cleared, the opportunity can be ordered
      // again.
      const opportunity = db(opportunities).rows.find(({ salesOrderId }) => salesOrderId === order.id)
      if (kind === 'sales' && opportunity)
        Object.assign(opportunity, { salesOrderId: null, salesOrderNo: null })
    }),
  ],
  // Without the list permission there is no to-do at all, rather than one with a count of zero.
  // The count covers only late opportunities owned by the user, not everything in the data scope.
  dashboard({ db, user, can, say }) {
    if (!can('crm:opp:list')) return {}
    return {
      todos: [
        {
          module: say('客户跟进与服务', 'CRM'),
          title: say('已过预计成交日的商机', 'Opportunities past their close date'),
          count: db(opportunities).rows.filter((row) => row.ownerId === user.id && isLate(row)).length,
          level: 'normal',
          link: '/crm/opportunity?mine=1&late=1',
        },
      ],
    }
  },
  routes({ db, get, post, put, resource }) {
    const path = '/crm/opportunity'
    // Looks the row up through the caller's data scope instead of the plain table. Routes that act
    // on one opportunity must start here, because the functions of opportunityBook do not check
    // the scope themselves.
    const own = (call: Call<unknown>) => seenBy(call)(opportunities).get(call.id)
    const needs = (action: string) => ({ perm: `crm:opp:${action}` })

    // Adding and editing are left out of the generic resource on purpose of the rules: they have
    // routes below that go through opportunityBook, where input is checked and the stage history
    // is kept.
    resource<StoredOpportunity, OpportunityRow>(path, opportunities, {
      only: ['list', 'get', 'remove'],
      perms: { read: ['crm:opp:list', 'crm:customer:list', 'crm:contract:list'], write: 'crm:opp:remove' },
      search: ['oppNo', 'name', 'customerName'],
      filters: {
        mine: onlyMine('ownerId'),
        late: (row, value) => value !== 'true' || isLate(row),
        // OPEN is no stage but stands for every stage except WON and LOST; other values must equal
        // the stage exactly.
        status: (row, status) => (status === 'OPEN' ? isOpen(row) : row.stage === status),
      },
      // Takes the lines and the stage history out of the row. The lines come back through detail,
      // the history through its own route.
      show: ({ items: _items, stages: _stages, ...row }): OpportunityRow => ({
        ...row,
        customerName: db(customers).get(row.customerId).name,
        contactName: db(contacts).find(row.contactId)?.name ?? null,
        campaignName: db(campaigns).find(row.campaignId)?.name ?? null,
        ownerName: userName(db, row.ownerId) || null,
      }),
      // Stored lines have no id, so the position serves as one, starting at 1. It holds for this
      // answer only and shifts when the lines are edited.
      detail: ({ items }) => ({
        items: items.map((item, index): OpportunityItem => ({
          ...item,
          ...lineMaterial(db, item.materialId),
          id: index + 1,
          amount: lineAmount(item),
        })),
      }),
      // Runs before the row goes. The opportunity's own links are tested first, then the signal
      // gives other modules the chance to refuse.
      removing(row, call) {
        if (row.salesOrderId || db(quotations).rows.some(({ opportunityId }) => opportunityId === row.id)) {
          throw new Refusal(
            '商机已有报价单或销售订单，不能删除',
            'The opportunity has quotations or a sales order',
          )
        }
        announce(call, opportunityRemoving, row)
      },
      // Follow-ups refer to their target by type and id, so they would be left pointing at nothing
      // if they stayed.
      removed: ({ id }) => removeFollowups(db, isAbout('OPPORTUNITY', id)),
    })
    get(`${path}/:id/stages`, (call) => own(call).stages, needs('list'))
    post<number, OpportunityInput>(path, (call) => openOpportunity(call, call.body).id, needs('add'))
    put<void, OpportunityInput>(
      `${path}/:id`,
      (call) => editOpportunity(call, own(call), call.body),
      needs('edit'),
    )
    // A missing reason becomes an empty text, which changeStage refuses for LOST and ignores for
    // other stages.
    put<void, { stage: OpportunityStage; lostReason?: string }>(
      `${path}/:id/stage`,
      (call) => changeStage(call, own(call), call.body.stage, call.body.lostReason ?? ''),
      needs('edit'),
    )
    post<number, { warehouseId?: number; deliveryDate?: string }>(
      `${path}/:id/order`,
      (call) => orderOpportunity(call, own(call), call.body).id,
      needs('order'),
    )
  },
})
