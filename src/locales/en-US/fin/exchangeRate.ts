export default {
  label: 'Exchange Rate (1 {currency} = ? CNY)',
  placeholder: 'No rate on record; please enter one',
  required: 'Please enter the exchange rate',
  missing: 'No exchange rate for {code}; please enter it manually',
}
