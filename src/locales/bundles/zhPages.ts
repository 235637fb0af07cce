/**
 * Collects the zh-CN tables with the same patterns as enPages, keyed by file path. A table added
 * to the exclusion here must also go into the zhShell pattern, or neither bundle carries it.
 */
export default import.meta.glob<object>(
  ['../zh-CN/*.ts', '!../zh-CN/{common,components,layout,login,print,route}.ts'],
  { eager: true, import: 'default' },
)
