/**
 * Shared HR labels, whose upper-case keys are codes rather than words to translate. The deduction
 * hints carry their amounts as plain text, so a changed tax rule means editing them here by hand.
 */
export default {
  male: '男',
  female: '女',
  change: { REGULAR: '转正', TRANSFER: '调岗', SALARY: '调薪', LEAVE: '离职' },
  interview: { ONSITE: '现场', VIDEO: '视频', PHONE: '电话' },
  periodType: { MONTH: '月度', QUARTER: '季度', YEAR: '年度' },
  daysHours: '{days} 天（{hours} 小时）',
  hours: '{hours} 小时',
  periodText: '{year} 年 {month} 月',
  deductionHint: {
    CHILD_EDU: '每个子女每月 2000 元，父母可选择一方全额扣除或双方各扣 50%',
    CONTINUING_EDU: '学历（学位）继续教育每月 400 元，最长 48 个月；职业资格证书在取得当年按 3600 元一次扣除',
    HOUSING_LOAN: '首套住房贷款利息每月 1000 元，最长 240 个月',
    HOUSING_RENT: '直辖市、省会等城市 1500 元；市辖区户籍人口超过 100 万的城市 1100 元，其余 800 元',
    ELDERLY: '独生子女每月 3000 元；非独生子女与兄弟姐妹分摊，每人不超过 1500 元',
    INFANT: '3 岁以下婴幼儿每个每月 2000 元',
  },
}
