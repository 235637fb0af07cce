import type { ShipmentRow } from '@/api/scm/shipment'
import { formatAmount } from '@/utils/scm/lines'

export const freightText = ({ freight }: ShipmentRow): string =>
  freight == null ? '-' : `¥${formatAmount(freight)}`

export const receiverText = ({ receiver, phone }: ShipmentRow): string =>
  `${receiver || '-'} ${phone ?? ''}`.trim()
