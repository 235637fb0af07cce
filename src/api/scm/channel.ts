/*
 * Lets the company read the monthly reports that dealers save through the dealer calls. The types
 * extend those of the dealer's side with the customer's name and region, and there is no call to
 * change a report.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { DealerReportLine, DealerReportRow } from './dealer'

/** A dealer's monthly report as the company sees it. */
export interface ChannelReportRow extends DealerReportRow {
  customerName: string
  region: string | null
}

export interface ChannelReport extends ChannelReportRow {
  items: DealerReportLine[]
}

export interface ChannelReportQuery extends PageQuery {
  keyword?: string
  /**
   * A number as in DealerReportRow, where 202403 stands for March 2024.
   */
  period?: number
}

export const listChannelReports = (query: ChannelReportQuery) =>
  apiClient.get<PageResult<ChannelReportRow>>('/scm/channel/reports', { params: query })

export const getChannelReport = (id: number) => apiClient.get<ChannelReport>(`/scm/channel/reports/${id}`)
