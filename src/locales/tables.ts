export type Texts = { [key: string]: string | Texts }

const files = import.meta.glob<Texts>('./{zh-CN,en-US}/**/*.ts', { eager: true, import: 'default' })

/** Every text, by language. The built client never loads this file: `scripts/texts.ts` hands its texts out. */
const tables: Record<string, Record<string, Texts>> = {}

for (const [file, table] of Object.entries(files)) {
  const [, locale = '', module = '', section] = file.slice(0, -'.ts'.length).split('/')
  const modules = (tables[locale] ??= {})
  modules[module] = { ...modules[module], ...(section ? { [section]: table } : table) }
}

export default tables
