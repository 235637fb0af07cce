/*
 * Declares the groups under which the finance pages appear, each with a number, a Chinese and an
 * English title and an icon. The numbers rise in steps of ten, with a gap before the setup group.
 */
import { pageGroup } from '../../module.ts'

export const ledgerGroup = pageGroup(7900, ['总账', 'General Ledger'], 'AccountBookOutlined')
export const receivablesGroup = pageGroup(7910, ['应收应付', 'Receivables & Payables'], 'TransactionOutlined')
export const treasuryGroup = pageGroup(7920, ['资金管理', 'Treasury'], 'BankOutlined')
export const expensesGroup = pageGroup(7930, ['费用与预算', 'Expenses & Budgets'], 'WalletOutlined')
export const assetsGroup = pageGroup(7940, ['资产管理', 'Assets'], 'GoldOutlined')
export const costsGroup = pageGroup(7950, ['成本与提成', 'Costs & Commissions'], 'CalculatorOutlined')
export const reportsGroup = pageGroup(7960, ['报表与分析', 'Reports'], 'BarChartOutlined')
export const setupGroup = pageGroup(7990, ['财务设置', 'Finance Setup'], 'SettingOutlined')
