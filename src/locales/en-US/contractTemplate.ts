/**
 * Holds only the title for contract templates.
 */
export default {
  title: 'Contract Templates',
}
