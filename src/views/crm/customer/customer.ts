/*
 * Holds what the customer list and detail show and allow: the table's columns, the figures on the
 * cards and the check for owner actions. Many columns put a second value below the first, with
 * separate settings for how it is exported. The functions keep no state of their own; only the
 * permission check reads the user store.
 */
import { h, type VNode } from 'vue'
import type { CrmCustomer, CrmCustomerSummary } from '@/api/crm/customer'
import type { CustomerCredit } from '@/api/scm/partner'
import type { Figure } from '@/components/common/FigureCard.vue'
import { keepWhole } from '@/components/table/cellText'
import type { TableColumn } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'
import { isOverdue } from '@/utils/crm/crm'
import { translate } from '@/utils/i18n'
import { formatMoney, formatYuan, round2, toNumber } from '@/utils/number'

/** The owner may; everybody else needs the right. */
export function mayActAsOwner({ ownerId }: CrmCustomer, perm: string): boolean {
  const { user, hasPerm } = useUserStore()
  // The null check matters when nobody is signed in: an undefined ownerId would otherwise equal
  // the undefined id of the absent user and grant the right.
  return (ownerId != null && ownerId === user?.id) || hasPerm(perm)
}

/**
 * A function, so the titles are translated anew at each call.
 */
export const customerColumns = (): TableColumn<CrmCustomer>[] => [
  {
    title: translate('crm.common.f.customer'),
    key: 'name',
    width: 160,
    exportAs: [
      { title: translate('crm.common.f.customer'), dataIndex: 'name' },
      { title: translate('common.field.code'), dataIndex: 'code' },
    ],
  },
  { title: translate('crm.common.f.stage'), dataIndex: 'stage', width: 80, dict: 'crm_customer_stage' },
  { title: translate('crm.common.f.industry'), dataIndex: 'industry', width: 90, dict: 'crm_industry' },
  {
    title: translate('crm.common.f.owner'),
    key: 'owner',
    dataIndex: 'ownerName',
    width: 80,
    // A customer without an owner name is exported as belonging to the public pool.
    exportValue: ({ ownerName }) => ownerName || translate('crm.common.publicPool'),
  },
  {
    title: translate('crm.common.f.contact'),
    dataIndex: 'contact',
    width: 110,
    render: (contact: string | null) => contact || '-',
    below: ({ phone }) => phone,
    belowTitle: translate('crm.customer.contactPhone'),
  },
  {
    title: translate('crm.customer.col.openOpp'),
    key: 'opp',
    dataIndex: 'openOppCount',
    width: 95,
    render: (n: number) => (n ? translate('crm.common.countN', { n }) : '-'),
    // Boolean turns a count of zero into false, since a bare 0 could be rendered as text. With no
    // open opportunity there is no second line.
    below: ({ openOppCount, openOppAmount }) => Boolean(openOppCount) && formatYuan(openOppAmount),
    belowTitle: translate('crm.common.f.amountExpected'),
    // Hands over the plain number, where the cell shows formatted money.
    belowValue: ({ openOppAmount }) => openOppAmount,
  },
  { title: translate('crm.common.f.region'), dataIndex: 'region', width: 80, dict: 'scm_region' },
  {
    title: translate('crm.customer.col.follow'),
    key: 'follow',
    width: 120,
    render: (_, { lastFollowTime }) => lastFollowTime || translate('crm.common.notFollowed'),
    // Without a next date the expression stays empty and no line is built.
    below: ({ nextFollowTime: time }) => time && nextFollowUp(time),
    exportAs: [
      { title: translate('crm.common.f.lastFollow'), dataIndex: 'lastFollowTime' },
      { title: translate('crm.common.f.nextFollow'), dataIndex: 'nextFollowTime' },
    ],
  },
  { title: translate('common.action.operation'), key: 'action', fixed: 'right', width: 170 },
]

/**
 * Colours the date as an error once it is overdue; otherwise the style is left out and the text
 * inherits its colour.
 */
function nextFollowUp(time: string): VNode {
  const style = isOverdue(time) ? { color: 'var(--ant-color-error)' } : undefined
  return h('span', { style }, [keepWhole(translate('crm.common.next', { time }))])
}

export function creditFigure({ creditLimit, receivable, openOrders }: CustomerCredit): Figure {
  const label = translate('crm.customerDetail.stat.credit')
  // Null means no limit at all. A limit of zero goes on to the calculation and leaves nothing to
  // spend.
  if (creditLimit == null) return { label, value: translate('crm.common.unlimited') }
  // Open orders use up credit as well as receivables do: a limit of 1000 with 700 receivable and
  // 400 on order leaves -100, shown as an error. Rounding comes before the comparison, so a tiny
  // floating-point remainder below zero does not raise the alarm.
  const available = round2(creditLimit - toNumber(receivable) - toNumber(openOrders))
  return { label, value: formatYuan(available), tone: available < 0 ? 'error' : undefined }
}

/**
 * Orders and open tickets share one counting text; won opportunities put count and amount into a
 * single value.
 */
export function summaryFigures(summary: CrmCustomerSummary): Figure[] {
  const count = (n: number) => translate('crm.customerDetail.stat.ordersValue', { n })
  const won = { n: summary.wonCount, amount: formatMoney(summary.wonAmount) }
  return [
    { label: translate('crm.customerDetail.stat.sales'), value: formatYuan(summary.salesAmount) },
    { label: translate('crm.customerDetail.stat.orders'), value: count(summary.orderCount) },
    { label: translate('crm.customerDetail.stat.lastOrder'), value: summary.lastOrderDate },
    { label: translate('crm.customerDetail.stat.ar'), value: formatYuan(summary.arBalance) },
    {
      label: translate('crm.customerDetail.stat.won'),
      value: translate('crm.customerDetail.stat.wonValue', won),
    },
    { label: translate('crm.customerDetail.stat.openTickets'), value: count(summary.openTickets) },
  ]
}
