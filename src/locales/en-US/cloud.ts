/**
 * Holds the texts of the shared file page, nested under "public", so lookups need that extra
 * level.
 */
export default {
  public: {
    title: 'Shared cloud file',
    codeRequired: 'Enter the access code',
    expired: 'The link expired or access is unavailable',
  },
}
