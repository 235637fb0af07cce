/**
 * Texts for choosing the accounts that vouchers use; slots such as `{account}`, `{dim}` and
 * `{role}` are filled by name, so a renamed slot stays empty.
 */
export default {
  title: '凭证科目设置',
  tip: '业务单据生成凭证时按此取科目；未设置的使用预置科目，只影响之后生成的凭证',
  modified: '已设置',
  unsaved: '未保存',
  preset: '预置：{account}',
  sameAsAbove: '同上：{account}',
  byDimension: '按{dim}分别设置（未设置的使用上面的科目）：',
  materialCategory: '物料分类',
  positionCategory: '职位类别',
  inCategory: '入库类别',
  outCategory: '出库类别',
  sameAsRole: '同「{role}」：{account}',
  saveN: '保存（{n}）',
  scopeTip:
    '设置的科目及其全部下级都属于该用途，可以选择上级科目；收付款的结算账户、银行对账、现金流量表、资金计划按此识别',
  invalidAccount: '{code}（科目不存在或不是末级）',
}
