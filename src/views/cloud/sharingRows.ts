/*
 * Turns a sharing tab into a list request and into the columns that show its answer. Shares,
 * external links and access requests fit one loose row type, so a single table can hold them, and
 * fields that a kind lacks are undefined. Both the endpoint and the hidden columns depend on
 * whether the tab stands in the requests group of SHARING_TABS, so a new tab has to be sorted
 * there first.
 */
import { h } from 'vue'
import type { CloudList } from '@/api/cloud/drive'
import {
  listCloudRequests,
  listCloudShares,
  listExternalShares,
  type CloudAccessRequest,
  type CloudExternalShare,
  type CloudShare,
  type CloudSharingQuery,
} from '@/api/cloud/sharing'
import LightTag from '@/components/common/LightTag'
import type { TableColumn } from '@/composables/useTable'
import { cloudTime } from '@/utils/cloud/display'
import { translate } from '@/utils/i18n'

export type SharingTab = CloudSharingQuery['tab']

/** A share, an external link or an access request, as the tab says. */
export type SharingRow = { id: number | string; status: string } & Partial<
  Omit<CloudShare, 'id' | 'status'> &
    Omit<CloudExternalShare, 'id' | 'status'> &
    Omit<CloudAccessRequest, 'id' | 'status'>
>

export const SHARING_TABS: Record<'shares' | 'requests', SharingTab[]> = {
  shares: ['sent', 'received', 'external'],
  requests: ['mine', 'review'],
}

const STATUS_COLORS: Record<string, string> = { active: 'green', approved: 'green', pending: 'blue' }

export function listSharing(query: CloudSharingQuery): Promise<CloudList<SharingRow>> {
  if (SHARING_TABS.requests.includes(query.tab)) return listCloudRequests(query)
  return query.tab === 'external' ? listExternalShares(query) : listCloudShares(query)
}

/**
 * A named scope wins over the protected mark, and a row with neither gets a dash.
 */
function scopeOf(row: SharingRow): string {
  if (row.scope) return translate(`cloud.${row.scope}`)
  return row.protected ? translate('cloud.protected') : '—'
}

/**
 * Titles are translated during the call, so another language or tab needs a fresh call. For
 * external, scope and expiry show, while role, applicant and request time are hidden.
 */
export function sharingColumns(tab: SharingTab): TableColumn<SharingRow>[] {
  const ofRequests = SHARING_TABS.requests.includes(tab)
  return [
    { title: translate('cloud.name'), key: 'name', width: 180 },
    { title: translate('cloud.requestedBy'), dataIndex: 'applicantName', width: 100, hidden: !ofRequests },
    {
      title: translate('cloud.scope'),
      key: 'scope',
      width: 100,
      hidden: ofRequests,
      render: (_, row) => scopeOf(row),
    },
    {
      title: translate('cloud.role'),
      key: 'role',
      width: 100,
      hidden: tab === 'external',
      // A row without a role is shown as a viewer.
      render: (_, { role }) => translate(`cloud.${role ?? 'viewer'}`),
    },
    {
      title: translate('cloud.status'),
      key: 'state',
      width: 85,
      // A status that has no entry in STATUS_COLORS passes an undefined colour to the tag.
      render: (_, { status }) =>
        h(LightTag, { color: STATUS_COLORS[status] }, () => translate(`cloud.state.${status}`)),
    },
    {
      title: translate('cloud.requestedAt'),
      key: 'created',
      width: 110,
      hidden: !ofRequests,
      render: (_, { createdAt }) => cloudTime(createdAt),
    },
    {
      title: translate('cloud.expiry'),
      key: 'expiry',
      width: 110,
      hidden: ofRequests,
      render: (_, { expiresAt }) => (expiresAt ? cloudTime(expiresAt) : translate('cloud.permanent')),
    },
    { title: translate('common.action.operation'), key: 'action' },
  ]
}
