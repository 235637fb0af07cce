// The roles that accounts play in generated vouchers, each with its preset. A module that needs another adds a line.
import type { AccountRule, AccountRulePayload } from '../../src/api/fin/accountRule.ts'
import type { Text } from '../answers.ts'

/**
 * A rule without what accountants choose, which `chosenAccounts` keeps separately, and without
 * `role`, which is the key in `accountRules`. Group and label hold both languages here.
 */
type Preset = Omit<AccountRule, 'role' | 'group' | 'label' | keyof AccountRulePayload> & {
  group: Text
  label: Text
}

/**
 * Takes the group's name first and returns a function that makes the presets of that group. `more`
 * is spread last and so overrides `scope` and `dimension`: `CASH` ends up with `scope: true` and
 * still has the dimension `NONE`. The declared result type lets `accountFor` read
 * `dimensionDefaults` and `fallback` from whichever rule it gets, even where they are not set.
 */
const group =
  (name: Text) =>
  (label: Text, defaultCode: string, more: Partial<Preset> = {}): Preset => ({
    group: name,
    label,
    defaultCode,
    scope: false,
    dimension: 'NONE',
    ...more,
  })

/**
 * `isMoneyAccount` compares codes by their beginning with the accounts of `CASH` and `BANK`. With
 * the preset 1002, the accounts 100201, 100202 and 100203 all count as bank accounts; were 100201
 * chosen for the role, the other two would no longer.
 */
const money = group(['资金', 'Funds'])
const sales = group(['销售与应收', 'Sales & Receivables'])
const buying = group(['采购与应付', 'Purchasing & Payables'])
/**
 * Goods that come back are booked where they went out: `SAMPLE` and `SAMPLE_RETURN` both use
 * 660103, and `USE_RETURN` uses 660209, the default of `OTHER_OUT`. Change such pairs together, or
 * a return no longer offsets its issue.
 */
const stock = group(['存货与成本', 'Inventory & Costs'])
const tax = group(['税费', 'Taxes'])
const assets = group(['固定资产', 'Fixed Assets'])
const staff = group(['薪酬与费用', 'Payroll & Expenses'])
const closing = group(['期末', 'Period End'])

/**
 * Shared by revenue, inventory and cost of sales, which are split by the same categories. `as
 * const` keeps `dimension` a literal instead of widening it to a string.
 */
const byMaterial = { dimension: 'MATERIAL_CATEGORY', dictType: 'wms_material_category' } as const

/**
 * `accountFor` tries the accountants' choice for the value, then their choice for the role, then
 * `fallback`, then `dimensionDefaults` and last `defaultCode`. With nothing chosen, `INVENTORY`
 * gives 1404 for `SEMI` but 1403 for `RAW`, which has no entry of its own. A rule with a
 * `fallback` never gets to its own code there: `PROJECT_REVENUE` follows whatever `REVENUE`
 * resolves to. Codes must exist in the chart of accounts, or the first document that needs the
 * role is refused.
 */
export const accountRules = {
  CASH: money(['现金科目', 'Cash accounts'], '1001', { scope: true }),
  BANK: money(['银行科目', 'Bank accounts'], '1002', { scope: true }),
  BANK_FEE: money(['银行手续费', 'Bank charges'], '660302'),
  INTEREST: money(['利息与贴现息', 'Interest and discount on notes'], '660301'),
  FX: money(['汇兑损益', 'Exchange gains and losses'], '660303'),
  NOTE_RECEIVABLE: money(['应收票据', 'Notes receivable'], '1121'),
  NOTE_PAYABLE: money(['应付票据', 'Notes payable'], '2201'),

  AR: sales(['应收账款', 'Accounts receivable'], '1122'),
  ADVANCE_RECEIPT: sales(['预收账款', 'Advances from customers'], '2203'),
  REVENUE: sales(['销售收入', 'Sales revenue'], '6001', {
    ...byMaterial,
    dimensionDefaults: { RAW: '6051', PACKING: '6051' },
  }),
  PROJECT_REVENUE: sales(['项目收入', 'Project revenue'], '6001', { fallback: 'REVENUE' }),
  CONTRACT_LIABILITY: sales(['合同负债', 'Contract liabilities'], '2205'),
  OTHER_REVENUE: sales(['服务及其他收入', 'Service and other revenue'], '6051'),
  RECEIPT_DISCOUNT: sales(['收款折让', 'Discounts on receipts'], '660304'),
  BAD_DEBT: sales(['坏账损失', 'Bad debts'], '6711'),
  SERVICE_EXPENSE: sales(['售后服务费', 'After-sales service'], '660104'),
  AR_OFFSET: sales(['应收冲账', 'Receivables written off'], '660104'),

  AP: buying(['应付账款', 'Accounts payable'], '2202'),
  ESTIMATED_AP: buying(['暂估应付账款', 'Goods received without a document'], '2204'),
  ADVANCE_PAYMENT: buying(['预付账款', 'Advances to suppliers'], '1123'),
  FREIGHT: buying(['运费', 'Freight'], '660102'),
  PAYMENT_DISCOUNT: buying(['付款折让', 'Discounts on payments'], '660304', { fallback: 'RECEIPT_DISCOUNT' }),
  OTHER_INCOME: buying(['索赔及无法支付的款项', 'Claims and unpayable amounts'], '6301'),
  AP_OFFSET: buying(['应付冲账', 'Payables written off'], '6401'),

  INVENTORY: stock(['存货', 'Inventory'], '1403', {
    ...byMaterial,
    dimensionDefaults: { SEMI: '1404', FINISHED: '1405', PACKING: '1411', LOW_VALUE: '1411' },
  }),
  SALES_COST: stock(['销售成本', 'Cost of sales'], '6401', {
    ...byMaterial,
    dimensionDefaults: { RAW: '6402', PACKING: '6402' },
  }),
  PRODUCTION_MATERIAL: stock(['生产成本（材料）', 'Production cost (materials)'], '500101'),
  PRODUCTION_LABOR: stock(['生产成本（人工）', 'Production cost (labour)'], '500102'),
  PRODUCTION_OVERHEAD: stock(['生产成本（制造费用）', 'Production cost (overheads)'], '500103'),
  UNABSORBED: stock(['未分摊的生产费用', 'Production costs that no product bears'], '660210'),
  OUTSOURCE: stock(['委托加工物资', 'Materials at subcontractors'], '1408'),
  PROJECT_MATERIAL: stock(['项目领料', 'Project materials'], '540101'),
  PROJECT_LABOR: stock(['项目人工', 'Project labour'], '540102'),
  PROJECT_EXPENSE: stock(['项目其他费用', 'Other project costs'], '540103'),
  PROJECT_PAYABLE: stock(['应付项目费用', 'Project costs payable'], '2241'),
  STOCK_DIFFERENCE: stock(['盘盈盘亏与报废', 'Count differences and scrap'], '1901'),
  OTHER_IN: stock(['其他入库', 'Other receipts into stock'], '6301', {
    dimension: 'IN_CATEGORY',
    dictType: 'wms_in_category',
    dimensionDefaults: { SAMPLE_RETURN: '660103', USE_RETURN: '660209' },
  }),
  OTHER_OUT: stock(['其他出库', 'Other issues from stock'], '660209', {
    dimension: 'OUT_CATEGORY',
    dictType: 'wms_out_category',
    dimensionDefaults: { SAMPLE: '660103', GIFT: '660103', WELFARE: '660208', RD: '660207' },
  }),

  OUTPUT_VAT: tax(['销项税额', 'Output VAT'], '22210102'),
  INPUT_VAT: tax(['进项税额', 'Input VAT'], '22210101'),
  VAT_TRANSFER: tax(['转出未交增值税', 'VAT transferred out'], '22210103'),
  VAT_PAYABLE: tax(['未交增值税', 'VAT payable'], '222102'),
  CITY_TAX: tax(['城市维护建设税', 'Urban construction tax'], '222103'),
  EDUCATION_SURCHARGE: tax(['教育费附加', 'Education surcharge'], '222104'),
  LOCAL_SURCHARGE: tax(['地方教育附加', 'Local education surcharge'], '222105'),
  SURCHARGE_EXPENSE: tax(['税金及附加', 'Taxes and surcharges'], '6403'),

  FIXED_ASSET: assets(['固定资产', 'Fixed assets'], '1601'),
  DEPRECIATION: assets(['累计折旧', 'Accumulated depreciation'], '1602'),
  ASSET_DISPOSAL: assets(['固定资产清理', 'Disposal of fixed assets'], '1606'),
  ASSET_GAIN: assets(['处置净收益', 'Gains on disposal'], '6301'),
  ASSET_LOSS: assets(['处置净损失', 'Losses on disposal'], '6711'),

  SALARY_EXPENSE: staff(['工资费用', 'Wages and salaries'], '660201', {
    dimension: 'POSITION_CATEGORY',
    dictType: 'hr_position_category',
    dimensionDefaults: { TECH: '660207', PRODUCTION: '500102', SALES: '660101' },
  }),
  SALARY_PAYABLE: staff(['应付工资', 'Salaries payable'], '221101'),
  SOCIAL_INSURANCE: staff(['社会保险费', 'Social insurance'], '221102'),
  HOUSING_FUND: staff(['住房公积金', 'Housing fund'], '221103'),
  PERSONAL_TAX: staff(['个人所得税', 'Personal income tax'], '222106'),
  WITHHELD_PAY: staff(['代扣款项', 'Amounts withheld'], '2241'),
  EMPLOYEE_LOAN: staff(['员工借款', 'Loans to employees'], '122101'),

  YEAR_PROFIT: closing(['本年利润', 'Profit of the year'], '4103'),
  RETAINED_PROFIT: closing(['利润分配', 'Retained profit'], '4104'),
}

/**
 * Derived from the keys, so a new line above is a new role at once. `accountFor` casts `fallback`
 * to this type, so a fallback must name one of these keys and must not lead back to its own rule.
 */
export type AccountRole = keyof typeof accountRules
