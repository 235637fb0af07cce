/**
 * Exchange rate texts; `{rate}` is the price of one `{from}` in `{to}`, so swapping them inverts
 * the meaning.
 */
export default {
  label: '汇率（1 {currency} = ? 人民币）',
  placeholder: '未维护汇率，请填写',
  required: '请填写汇率',
  missing: '未维护 {code} 的汇率，请手工填写',
  convertTitle: '把原有的价格和金额换算成 {to}？',
  convertBody:
    '它们原来以 {from} 计，现按 1 {from} = {rate} {to} 换算。保留数字时，数字不变，币种改为 {to}。',
  convert: '换算',
  keepNumbers: '保留数字',
  notConverted: '未维护汇率，原有的价格和金额没有从 {from} 换算成 {to}，请核对',
}
