/**
 * Holds the search hint of the account picker, which names both code and name.
 */
export default { placeholder: 'Search account code or name' }
