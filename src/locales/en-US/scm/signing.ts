/**
 * Words creating a purchase contract from an order, signing it online and loading its lines into
 * the order. The replace question warns that the current order lines give way to the contract's
 * materials, prices and remaining quantities.
 */
export default {
  generateContract: 'Generate purchase contract',
  generated: 'Contract created and linked to this order',
  publicTitle: 'Online contract signing',
  loadFailed: 'Could not load the contract. Try again.',
  consentRequired: 'Read and accept the signing declaration',
  replaceTitle: 'Replace order lines with contract lines?',
  replaceContent: 'The contract materials, prices and remaining quantities will replace the current lines.',
}
