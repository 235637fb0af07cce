/**
 * Business overview texts that also define the figures: net sales are deliveries minus returns,
 * while cash counts amounts really received or paid, without discounts.
 */
export default {
  tip: '销售数据实时汇总销售出库单（不含税，净额 = 出库 − 退货），按你的数据权限统计；成本口径同销售报表。',
  netSales: '销售净额',
  profit: '毛利',
  margin: '毛利率',
  receipt: '收款',
  payment: '付款',
  netCash: '净流入',
  salesTrend: '销售及利润走势',
  cashTrend: '资金流走势',
  cashTip:
    '收款 = 收款单 + 预收款 + 票据托收 / 贴现（扣除贴现息），付款 = 付款单 + 预付款 + 应付票据兑付（已生效的单据，按实收实付金额，不含折让；收票、背书、开票不是现金收付，不计入）',
  salesmen: '员工销售情况',
  customers: '客户销售分布',
  customerCount: '共 {n} 个客户，列出净额前 10 名',
  share: '占比',
  cashNoScope: '资金流汇总全公司数据，需要「全部数据」的数据权限',
}
