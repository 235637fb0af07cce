/*
 * Finds the component behind a template tag, both for the build and for the type declarations.
 * Names come from two places, the files in src/components and the kit's global.d.ts, and REPLACED
 * sends some kit tags to components of ours. The resolver and the declarations follow the same
 * precedence, so that a template is checked against the component that it shows.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

/** Our own components, by name; they win over the UI kit's. */
export function ownComponents(): Map<string, string> {
  const folder = resolve(root, 'src/components')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /^[A-Z]\w*\.(vue|ts)$/.test(basename(file)))
    .sort()
  // The key is the file's name without its folder, so of two files with the same name the one
  // sorted later wins.
  return new Map(files.map((file) => [basename(file).replace(/\.\w+$/, ''), resolve(folder, file)]))
}

/** Tags of the UI kit that show a component of ours instead. */
const REPLACED: Record<string, string> = {
  ATable: 'ResponsiveTable',
  ATag: 'LightTag',
  ADrawer: 'SideDrawer',
  AModal: 'GuardedModal',
  ADropdown: 'DropMenu',
  ATabs: 'PaneTabs',
  AForm: 'CheckedForm',
  AFormItem: 'FieldItem',
  ASpin: 'LoadingSpin',
  AInputNumber: 'NumberInput',
  ASelect: 'ListSelect',
  ATreeSelect: 'TreeListSelect',
  AUploadDragger: 'DropArea',
  ADatePicker: 'ZonedDatePicker',
  ARangePicker: 'ZonedRangePicker',
  ADateRangePicker: 'ZonedRangePicker',
  ATimePicker: 'ZonedTimePicker',
}

function kitComponents(): Map<string, string> {
  const declarations = readFileSync(resolve(root, 'node_modules/antdv-next/global.d.ts'), 'utf8')
  // A line "AButton: typeof import('antdv-next')['Button']" gives the entry AButton → Button.
  return new Map(
    [...declarations.matchAll(/^\s+(A\w+): typeof import\('antdv-next'\)\['(\w+)'\]/gm)].map((m) => [
      m[1]!,
      m[2]!,
    ]),
  )
}

type Resolved = { name: string; from: string }

export function componentResolver(): (name: string) => Resolved | undefined {
  const kit = kitComponents()
  let own = ownComponents()
  return (name) => {
    const wanted = REPLACED[name] ?? name
    // A name unknown to both may belong to a file added since the last reading, so the folder is
    // read again.
    if (!own.has(wanted) && !kit.has(name)) own = ownComponents()
    const file = own.get(wanted)
    if (file) return { name: 'default', from: file }
    // A replaced tag whose own component is missing falls back to the kit's.
    const kitName = kit.get(name)
    return kitName ? { name: kitName, from: 'antdv-next' } : undefined
  }
}

/** Declarations that let templates use every component without importing it. */
export function componentTypes(): string {
  const entries = new Map<string, string>()
  for (const [tag, name] of kitComponents()) entries.set(tag, `(typeof import('antdv-next'))['${name}']`)
  const own = ownComponents()
  const typeOf = (file: string) => {
    const path = relative(resolve(root, 'src'), file).replaceAll('\\', '/')
    // Vue files keep their ending and TypeScript files lose it: "components/Foo.ts" is imported as
    // "./components/Foo".
    return `(typeof import('./${path.replace(/\.ts$/, '')}'))['default']`
  }
  // Later entries overwrite earlier ones: first the kit's, then ours, then the replaced tags.
  for (const [name, file] of own) entries.set(name, typeOf(file))
  for (const [tag, name] of Object.entries(REPLACED)) {
    const file = own.get(name)
    if (file) entries.set(tag, typeOf(file))
  }
  const lines = [...entries].sort(([a], [b]) => (a < b ? -1 : 1)).map(([tag, type]) => `    ${tag}: ${type}`)
  return `// Written by scripts/component-types.ts\nexport {}\n\ndeclare module 'vue' {\n  export interface GlobalComponents {\n${lines.join('\n')}\n  }\n}\n`
}
