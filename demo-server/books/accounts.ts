// The chart of accounts, and the rules by which business documents find their accounts in it.
import type { Account } from '../../src/api/fin/account.ts'
import type { AccountRulePayload } from '../../src/api/fin/accountRule.ts'
import type { AuxItemType, BalanceDirection } from '../../src/enums.ts'
import { Refusal } from '../answers.ts'
import { byCode, defineState, defineTable, type Database } from '../state.ts'
import { accountRules, type AccountRole } from './accountRules.ts'

export type StoredAccount = Required<Omit<Account, 'children'>>

/** Code, name and auxiliary item; a lower level adds two digits to its parent's code. */
const chart: [category: string, BalanceDirection, accounts: string][] = [
  [
    'ASSET',
    'DEBIT',
    `1001 库存现金, 1002 银行存款, 100201 工商银行基本户, 100202 招商银行一般户, 100203 中国银行外币户,
    1012 其他货币资金, 1121 应收票据, 1122 应收账款 CUSTOMER, 1123 预付账款 SUPPLIER,
    1221 其他应收款, 122101 员工借款, 122102 押金及其他, 1403 原材料, 1404 半成品, 1405 库存商品, 1408 委托加工物资,
    1411 周转材料, 1601 固定资产, 1604 在建工程, 1606 固定资产清理, 1701 无形资产, 1801 长期待摊费用,
    1901 待处理财产损溢`,
  ],
  ['ASSET', 'CREDIT', '1602 累计折旧, 1702 累计摊销'],
  [
    'LIABILITY',
    'CREDIT',
    `2001 短期借款, 2201 应付票据, 2202 应付账款 SUPPLIER, 2203 预收账款 CUSTOMER,
    2204 暂估应付账款, 2205 合同负债,
    2211 应付职工薪酬, 221101 工资, 221102 社会保险费, 221103 住房公积金,
    2221 应交税费, 222101 应交增值税, 22210102 销项税额, 222102 未交增值税, 222103 应交城市维护建设税,
    222104 应交教育费附加, 222105 应交地方教育附加, 222106 应交个人所得税, 222107 应交企业所得税,
    2241 其他应付款, 2501 长期借款`,
  ],
  ['LIABILITY', 'DEBIT', '22210101 进项税额, 22210103 转出未交增值税'],
  ['EQUITY', 'CREDIT', '4001 实收资本, 4002 资本公积, 4101 盈余公积, 4103 本年利润, 4104 利润分配'],
  [
    'COST',
    'DEBIT',
    `5001 生产成本, 500101 直接材料, 500102 直接人工, 500103 制造费用转入,
    5101 制造费用, 510101 职工薪酬, 510102 折旧费, 510103 水电费, 510104 机物料消耗,
    5401 项目成本, 540101 材料费, 540102 人工费 PROJECT, 540103 其他费用 PROJECT`,
  ],
  ['PROFIT', 'CREDIT', '6001 主营业务收入, 6051 其他业务收入, 6111 投资收益, 6301 营业外收入'],
  [
    'PROFIT',
    'DEBIT',
    `6401 主营业务成本, 6402 其他业务成本, 6403 税金及附加,
    6601 销售费用, 660101 职工薪酬, 660102 运输费, 660103 广告宣传费, 660104 售后服务费, 660105 差旅费 DEPT,
    6602 管理费用, 660201 职工薪酬, 660202 办公费 DEPT, 660203 差旅费 DEPT, 660204 业务招待费 DEPT, 660205 折旧费,
    660206 房租物业费, 660207 研发费用, 660208 职工福利费, 660209 其他, 660210 未分摊生产费用,
    6603 财务费用, 660301 利息费用, 660302 手续费, 660303 汇兑损益, 660304 现金折扣,
    6711 营业外支出, 6801 所得税费用`,
  ],
]

export const accounts = defineTable<StoredAccount>(() => {
  const rows = chart
    .flatMap(([category, direction, text]) =>
      text.split(/,\s+/).map((line) => {
        const [code = '', name = '', auxItems = null] = line.split(' ')
        return { code, name, auxItems, category, direction, remark: null, status: 1 }
      }),
    )
    .toSorted(byCode)
  return rows.map((row) => ({
    ...row,
    parentId: rows.findIndex(({ code }) => code === row.code.slice(0, -2)) + 1 || null,
  }))
})

export const isLeaf = (db: Database, accountId: number): boolean =>
  !db(accounts).rows.some(({ parentId }) => parentId === accountId)

/** What staff spend, and assets are written down to. */
export const isExpense = ({ code }: StoredAccount): boolean => /^(5101|660[123])/.test(code)

export const auxItemsOf = ({ auxItems }: StoredAccount) =>
  (auxItems ? auxItems.split(',') : []) as AuxItemType[]

export function accountByCode(db: Database, code: string): StoredAccount {
  const account = db(accounts).rows.find((each) => each.code === code)
  if (!account) throw new Refusal(`科目 ${code} 不存在`, `There is no account ${code}`)
  return account
}

/** What accountants have chosen in place of a rule's presets; `items` by the value of its dimension. */
export const chosenAccounts = defineState(() => new Map<AccountRole, AccountRulePayload>())

/** The account of a role, for one value of its dimension if it has one. */
export function accountFor(db: Database, role: AccountRole, value?: string | null): StoredAccount {
  const chosen = db(chosenAccounts).get(role)
  const own = db(accounts).find(chosen?.items[value ?? ''] ?? chosen?.accountId)
  if (own) return own
  const { defaultCode, dimensionDefaults, fallback } = accountRules[role]
  if (fallback) return accountFor(db, fallback as AccountRole, value)
  return accountByCode(db, dimensionDefaults?.[value ?? ''] ?? defaultCode)
}

/** Whether money can be paid from the account and into it. */
export function isMoneyAccount(db: Database, accountId: number): boolean {
  const code = db(accounts).find(accountId)?.code ?? ''
  return (['CASH', 'BANK'] as const).some((role) => code.startsWith(accountFor(db, role).code))
}
