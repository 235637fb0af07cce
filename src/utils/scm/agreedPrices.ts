import { OrderSource } from '../../enums.ts'

const { QUOTATION, CRM, IMPORT, CONSIGN } = OrderSource
const WITH_OWN_PRICES: readonly (OrderSource | undefined)[] = [QUOTATION, CRM, IMPORT, CONSIGN]

/** They were agreed before there was an order, so no promotion lowers them, however often the draft is saved. */
export const hasAgreedPrices = ({ source }: { source?: OrderSource }): boolean =>
  WITH_OWN_PRICES.includes(source)
