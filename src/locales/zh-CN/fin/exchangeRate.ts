export default {
  label: '汇率（1 {currency} = ? 人民币）',
  placeholder: '未维护汇率，请填写',
  required: '请填写汇率',
  missing: '未维护 {code} 的汇率，请手工填写',
}
