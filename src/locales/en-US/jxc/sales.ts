/**
 * Words the sales report and explains its cost figure: shipments use the moving average at issue,
 * returns the original issue cost, and older documents a fallback. This is why its profit may
 * differ from the month-end margin shown in Finance.
 */
export default {
  title: 'Sales report',
  tip: 'Sales and net amounts exclude tax (amount incl. tax − tax); net = sales shipments − sales returns, in the base currency. Cost is the real-time inventory cost: shipments at the moving average cost at the time of issue, returns at the original issue cost (see stock transactions); older documents without real-time cost use the costing unit cost of the month or the reference cost. Finance "Gross Margin" uses the month-end costing unit cost (for bookkeeping), so the two may differ. Data is limited to your data scope. Click a row to see the details and a document number to open the document.',
}
