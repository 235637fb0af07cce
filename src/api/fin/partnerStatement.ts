/*
 * Fetches one partner's statement for a range of dates: an opening figure, lines with increases,
 * decreases and a balance, then the closing figure.
 */
import { apiClient } from '@/api/client'
import type { ArApKind, PartnerStatementDocKind } from '@/enums'

export interface PartnerStatementLine {
  type: PartnerStatementDocKind
  bizDate: string
  docNo: string
  /** A bill's source (dictionary fin_bill_source), else the method (fin_settle_method). */
  sourceType?: string | null
  sourceNo?: string | null
  /**
   * May be missing as well as null, so give it a fallback before adding up: undefined + 5 is NaN,
   * though null + 5 is 5.
   */
  increase?: number | null
  /** Negative for a refund. */
  decrease?: number | null
  balance: number
  remark?: string | null
}

export interface PartnerStatement {
  partnerName: string
  opening: number
  increase: number
  decrease: number
  closing: number
  rows: PartnerStatementLine[]
}

export interface PartnerStatementQuery {
  kind: ArApKind
  partnerId: number
  begin: string
  end: string
}

export const getPartnerStatement = (query: PartnerStatementQuery) =>
  apiClient.get<PartnerStatement>('/fin/partner-statement', { params: query })
