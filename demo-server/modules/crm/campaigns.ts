/*
 * Serves marketing campaigns together with what came of them. The figures aren't stored:
 * showCampaign derives them whenever a campaign is shown, going from the campaign to its leads and
 * opportunities, from those to sales orders, and from the orders to the payments received. The
 * delete check uses the same figures, so it agrees with what the user sees.
 */
import type { Campaign, CampaignOption } from '../../../src/api/crm/campaign.ts'
import { userName } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { isApproved, orderedValue, orders, type StoredOrder } from '../scm/orderBook.ts'
import { quotations } from '../scm/quotationBook.ts'
import { collectionsOf } from './collections.ts'
import { ordersOfContract, salesContracts } from './contractBook.ts'
import { serviceGroup } from './menuGroups.ts'
import { campaigns, leads, opportunities, type StoredCampaign, type StoredOpportunity } from './tables.ts'

/** An opportunity is ordered directly, by a quotation or under a contract; each order counts once. */
function ordersFrom(db: Database, own: StoredOpportunity[]): StoredOrder[] {
  // A null or missing opportunityId matches nothing, as `own` holds rows with real ids.
  const isOwn = ({ opportunityId }: { opportunityId?: number | null }) =>
    own.some(({ id }) => id === opportunityId)
  const contracts = db(salesContracts).rows.filter(isOwn)
  // One order can be reached in several ways, for instance from the opportunity and from its
  // contract; the Set keeps its id once. Empty ids may get in but match no order.
  const ids = new Set([
    ...own.map(({ salesOrderId }) => salesOrderId),
    ...db(quotations)
      .rows.filter(isOwn)
      .map(({ orderId }) => orderId),
    ...contracts.flatMap((contract) => ordersOfContract(db, contract).map(({ id }) => id)),
  ])
  // Going through the orders rather than the ids yields each order once, and orders without
  // approval don't count.
  return db(orders.sales).rows.filter((order) => ids.has(order.id) && isApproved(order))
}

function showCampaign(db: Database, campaign: StoredCampaign): Campaign {
  const brought = db(leads).rows.filter(({ campaignId }) => campaignId === campaign.id)
  const own = db(opportunities).rows.filter(({ campaignId }) => campaignId === campaign.id)
  // Ordered and received amounts both rest on this list, so they describe the same orders. The won
  // amount comes from the opportunities themselves and may differ from what was ordered.
  const placed = ordersFrom(db, own)
  return {
    ...campaign,
    ownerName: userName(db, campaign.ownerId) || null,
    leadCount: brought.length,
    convertedCount: brought.filter(({ status }) => status === 'CONVERTED').length,
    oppCount: own.length,
    wonAmount: sumOf(own, ({ stage, amount }) => (stage === 'WON' ? (amount ?? 0) : 0)),
    orderAmount: orderedValue(placed),
    receivedAmount: sumOf(collectionsOf(db, placed), ({ amount }) => amount),
  }
}

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      serviceGroup({
        id: 9021,
        name: ['市场活动', 'Campaigns'],
        path: 'campaign',
        component: 'crm/campaign/index',
        icon: 'NotificationOutlined',
        perms: 'crm:campaign:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:campaign:add': ['新增', 'Add'],
          'crm:campaign:edit': ['修改', 'Edit'],
          'crm:campaign:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  routes({ db, get, resource }) {
    resource<StoredCampaign, Campaign>('/crm/campaign', campaigns, {
      perms: 'crm:campaign',
      labels: {
        name: ['活动名称', 'Campaign name'],
        type: ['活动类型', 'Campaign type'],
        startDate: ['开始日期', 'Start date'],
        endDate: ['结束日期', 'End date'],
      },
      required: ['name', 'type', 'startDate', 'endDate'],
      search: ['name'],
      show: (campaign) => showCampaign(db, campaign),
      check(values, _old, { user }) {
        // An owner that was cleared falls to the user who saves. A field that wasn't sent is
        // undefined, not null, and is left alone.
        if (values.ownerId === null) values.ownerId = user.id
      },
      removing(campaign) {
        const { name, leadCount, oppCount } = showCampaign(db, campaign)
        // Leads and opportunities hold the campaignId; deleting the campaign would leave them
        // pointing at nothing.
        if (leadCount || oppCount) {
          throw new Refusal(`「${name}」已有线索或商机，不能删除`, `"${name}" has leads or opportunities`)
        }
      },
    })
    // The list is reduced to id, name and a flag that is 0 for canceled campaigns and 1 for the
    // rest, so canceled ones are still included. Later rows come first.
    get<CampaignOption[]>(
      '/crm/campaign/options',
      () =>
        db(campaigns)
          .rows.map(({ id, name, status }) => ({ id, name, status: status === 'CANCELED' ? 0 : 1 }))
          .toReversed(),
      { perm: ['crm:campaign:list', 'crm:lead:list', 'crm:opp:list'] },
    )
  },
})
