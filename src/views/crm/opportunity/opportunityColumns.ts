/*
 * Declares the columns of three tables: the items of an opportunity, its quotations and its sales
 * contracts. A column reads one field through dataIndex, or works from the row under a key of its
 * own. The presets spread into the number columns give them the same width and right alignment,
 * and the money presets add the rendering. Titles are translated once, when the module is first
 * imported.
 */
import type { SalesContractRow } from '@/api/crm/contract'
import type { OpportunityItem } from '@/api/crm/opportunity'
import type { QuotationRow } from '@/api/scm/quotation'
import { priceWithSymbol } from '@/composables/fin/useCurrencies'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatYuan, moneyText, toNumber } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

const figure = { width: 150, align: 'right' } as const
/**
 * For amounts without a currency of their own; contract amounts need contractMoney instead.
 */
const money = { ...figure, render: formatYuan }
/**
 * Takes the currency from the row, as each contract has its own. An empty amount is shown as 0.
 */
const contractMoney = {
  ...figure,
  render: (amount: number | null, { currency }: SalesContractRow) => moneyText(amount ?? 0, currency),
}

export const itemColumns: TableColumn<OpportunityItem>[] = [
  {
    title: translate('crm.common.f.material'),
    key: 'material',
    width: 280,
    // The text is made from the whole item, so the cell value is ignored.
    render: (_, item) => materialText(item),
  },
  {
    title: translate('common.field.quantity'),
    dataIndex: 'qty',
    ...figure,
    // A missing unit becomes empty text instead of the word "undefined" after the number.
    render: (qty: number, { unit }) => `${toNumber(qty)} ${unit ?? ''}`,
  },
  {
    title: translate('crm.common.f.priceTax'),
    dataIndex: 'price',
    ...figure,
    // The wrapper passes on the price alone; priceWithSymbol given directly as render would also
    // receive the row as its second argument.
    render: (price: number | null) => priceWithSymbol(price),
  },
  {
    title: translate('crm.common.f.taxRate'),
    dataIndex: 'taxRate',
    ...figure,
    render: (rate: number) => `${toNumber(rate)}%`,
  },
  { title: translate('common.field.amount'), dataIndex: 'amount', ...money },
]

export const quotationColumns: TableColumn<QuotationRow>[] = [
  { title: translate('crm.opportunityDetail.col.quoteNo'), dataIndex: 'quoteNo', width: 160 },
  { title: translate('crm.opportunityDetail.col.quoteDate'), dataIndex: 'quoteDate', width: 120 },
  { title: translate('crm.opportunityDetail.col.validTo'), dataIndex: 'validTo', width: 120 },
  { title: translate('crm.opportunityDetail.col.total'), dataIndex: 'totalAmount', ...money },
  { title: translate('common.field.status'), dataIndex: 'status', width: 110, dict: 'scm_quotation_status' },
  { title: translate('crm.common.f.salesOrder'), key: 'order', width: 160, render: () => '-' },
]

export const contractColumns: TableColumn<SalesContractRow>[] = [
  {
    title: translate('crm.common.f.contract'),
    key: 'name',
    width: 260,
    below: ({ contractNo }) => contractNo,
  },
  { title: translate('crm.common.f.signDate'), dataIndex: 'signDate', width: 120 },
  { title: translate('crm.common.f.contractAmount'), dataIndex: 'amount', ...contractMoney },
  { title: translate('crm.common.f.received'), dataIndex: 'receivedAmount', ...contractMoney },
  { title: translate('common.field.status'), dataIndex: 'status', width: 130, dict: 'crm_contract_status' },
]
