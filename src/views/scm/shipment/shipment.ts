/*
 * Words a shipment's freight and receiver for display.
 */
import type { ShipmentRow } from '@/api/scm/shipment'
import { formatYuan } from '@/utils/number'

export const freightText = ({ freight }: ShipmentRow): string => formatYuan(freight)

/**
 * With neither given, trimming leaves just '-'.
 */
export const receiverText = ({ receiver, phone }: ShipmentRow): string =>
  `${receiver || '-'} ${phone ?? ''}`.trim()
