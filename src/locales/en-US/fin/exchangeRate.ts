/**
 * Words the exchange rate field and the question that follows a currency change. The label fixes
 * the direction of the rate as CNY per unit of {currency}. With 7.2, from USD to CNY, convertBody
 * reads "1 USD = 7.2 CNY", and keepNumbers offers to leave the figures unconverted.
 */
export default {
  label: 'Exchange Rate (1 {currency} = ? CNY)',
  placeholder: 'No rate maintained, please enter',
  required: 'Please enter the exchange rate',
  missing: 'No exchange rate for {code}; please enter it manually',
  convertTitle: 'Convert the existing prices and amounts to {to}?',
  convertBody:
    'They were in {from} and would be converted at 1 {from} = {rate} {to}. You can also keep the numbers as they are, in {to}.',
  convert: 'Convert',
  keepNumbers: 'Keep Numbers',
  notConverted:
    'Without an exchange rate, prices and amounts were not converted from {from} to {to}; please check them',
}
