export default {
  label: 'Exchange Rate (1 {currency} = ? CNY)',
  placeholder: 'No rate maintained, please enter',
  required: 'Please enter the exchange rate',
  missing: 'No exchange rate for {code}; please enter it manually',
}
