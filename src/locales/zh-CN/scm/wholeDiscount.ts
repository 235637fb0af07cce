/**
 * Whole-order discount texts; shared by line amount, 10 off lines of 60 and 40 takes 6 and 4.
 */
export default {
  aboveTotal: '优惠不能超过合计',
  label: '整单优惠',
  total: '合计',
  after: '优惠后合计',
  round: '抹零',
  roundFen: '抹分',
  roundJiao: '抹角',
  roundYuan: '抹元',
  clear: '清除优惠',
  hint: '含税金额，保存时按各行金额比例分摊到明细（在促销、返利之后），应收 / 应付按优惠后的金额',
  value: '整单优惠 {amount}',
}
