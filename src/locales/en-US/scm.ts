/**
 * Words the customer and supplier search boxes and the public contract signing page, including its
 * load error and consent prompt.
 */
export default {
  partnerSelect: {
    searchCustomer: 'Search customer code or name',
    searchSupplier: 'Search supplier code or name',
  },
  signing: {
    publicTitle: 'Online contract signing',
    loadFailed: 'Could not load the contract. Try again.',
    consentRequired: 'Read and accept the signing declaration',
  },
}
