/*
 * Reads an expense claim from a text: one purpose for the whole claim and an item for each table
 * row. Without a table, the labelled values make up a single item, so there is at least one.
 * Missing or doubtful values get a warning that carries the item's index.
 */
import { accounts } from '../../books/accounts.ts'
import { dateIn, labelledValues, numberIn, tableRows } from './documentText.ts'
import type { ExtractTarget } from './extractTarget.ts'

const LINE = {
  expenseDate: '日期|费用日期|date',
  account: '费用类型|费用|科目|项目|type|expense|account',
  amount: '金额|amount',
  remark: '说明|备注|摘要|remark|note',
}

export const claimTarget: ExtractTarget = {
  key: 'fin.expense-claim',
  label: ['费用报销', 'Expense Claim'],
  form: 'expense-claim',
  route: '/fin/claim',
  perm: 'fin:claim:add',
  signs: /报销|费用|发票|差旅|金额|事由|expense|claim|receipt|travel|amount/gi,
  read({ db, text, warn }) {
    // The dot asks for one more character, so 6602 itself is left out and only longer codes that
    // begin with it count.
    const administrative = db(accounts).rows.filter(({ code, status }) => /^6602./.test(code) && status === 1)
    const { remark } = labelledValues(text, { remark: '事由|报销事由|purpose|reason' })
    const table = tableRows(text, LINE)
    const rows = table.length ? table : [labelledValues(text, LINE)]
    const items = rows.map((row, index) => {
      const doubt = (field: string, zh: string, en: string) =>
        warn(`items[${index}].${field}`, `第 ${index + 1} 行：${zh}`, `Line ${index + 1}: ${en}`)
      const [expenseDate, amount] = [dateIn(row.expenseDate), numberIn(row.amount)]
      if (!expenseDate) doubt('expenseDate', '没有读到日期', 'no date was found')
      // The written words need only be part of the account's name, and the first such account is
      // taken.
      const account = administrative.find(({ name }) => row.account && name.includes(row.account))
      if (!account) doubt('accountId', '请选择费用科目', 'choose the expense account')
      // An amount of 0 is reported like a missing one, but stays in the item.
      if (!amount) doubt('amount', '没有读到金额', 'no amount was found')
      return {
        expenseDate,
        accountId: account?.id,
        amount,
        remark: row.remark,
        aiText: account ? undefined : row.account,
      }
    })
    return { extracted: { remark, items: rows }, data: { remark, items } }
  },
}
