export default {
  signing: {
    publicTitle: 'Online contract signing',
    loadFailed: 'Could not load the contract. Try again.',
    consentRequired: 'Read and accept the signing declaration',
  },
}
