/**
 * Loads the default export of each en-US table directly in that folder, except the six that the
 * shell bundle takes, so no table is in both. The single star does not enter subfolders:
 * ../en-US/ai.ts is matched, ../en-US/ai/chat.ts is not.
 */
export default import.meta.glob<object>(
  ['../en-US/*.ts', '!../en-US/{common,components,layout,login,print,route}.ts'],
  { eager: true, import: 'default' },
)
