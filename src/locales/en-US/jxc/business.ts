/**
 * Words the business overview of sales, profit and cash flow. The tips define the figures for the
 * reader: net sales are shipments minus returns without tax, and cash flow leaves out notes that
 * are received, endorsed or issued, since no cash moves. They must change together with the
 * calculation they describe.
 */
export default {
  tip: 'Sales are summarized live from sales shipments (excluding tax, net = shipments − returns) within your data scope; cost is calculated as in the sales report.',
  netSales: 'Net sales',
  profit: 'Gross profit',
  margin: 'Margin',
  receipt: 'Receipts',
  payment: 'Payments',
  netCash: 'Net inflow',
  salesTrend: 'Sales and profit trend',
  cashTrend: 'Cash flow trend',
  cashTip:
    'Receipts = receipts + advance receipts + note collections / discounting (net of interest); payments = payments + prepayments + notes payable paid (effective documents, actual amounts excluding discounts; receiving, endorsing or issuing notes moves no cash and is excluded)',
  salesmen: 'Sales by employee',
  customers: 'Sales by customer',
  customerCount: '{n} customers in total; top 10 by net amount',
  share: 'Share',
  cashNoScope: 'Cash flow covers the whole company and requires the "All data" data scope',
}
