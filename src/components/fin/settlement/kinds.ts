/*
 * Ties receipts to customers and `ar` bills, payments to suppliers and `ap` bills, and gives each
 * kind its own texts.
 */
import type { SettlementKind } from '@/api/fin/settlement'
import { translate } from '@/utils/i18n'

/** What differs between receipts and payments. */
export const settlementConf = (kind: SettlementKind) =>
  ({
    partner: kind === 'receipt' ? 'customer' : 'supplier',
    billKind: kind === 'receipt' ? 'ar' : 'ap',
    // For a receipt, `text('partner')` reads `fin.settlementPage.receipt.partner`.
    text: (key: string, values?: Record<string, unknown>) =>
      translate(`fin.settlementPage.${kind}.${key}`, values),
  }) as const

export type SettlementConf = ReturnType<typeof settlementConf>
