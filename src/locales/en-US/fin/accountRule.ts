/**
 * Holds the texts for choosing the accounts that vouchers use, including where an unset one falls
 * back to: the preset, the account above or that of another role. The category names are in lower
 * case because they fill {dim} in mid-sentence, giving "By material category (the account above
 * applies where none is set):". The {account} and {role} values are inserted as passed.
 */
export default {
  title: 'Voucher Account Settings',
  tip: 'Business documents take these accounts for their vouchers, or the preset where none is set. A change affects only later vouchers.',
  modified: 'Set',
  unsaved: 'Unsaved',
  preset: 'Preset: {account}',
  sameAsAbove: 'As above: {account}',
  byDimension: 'By {dim} (the account above applies where none is set):',
  materialCategory: 'material category',
  positionCategory: 'position category',
  inCategory: 'inbound category',
  outCategory: 'outbound category',
  sameAsRole: 'As "{role}": {account}',
  saveN: 'Save ({n})',
  scopeTip:
    'The account and all below it serve this purpose, so a parent may be chosen. Settlement accounts, bank reconciliation, the cash flow statement and fund plans go by it.',
  invalidAccount: '{code} (no such account, or not a leaf)',
}
