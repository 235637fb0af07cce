import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin } from 'vite'
import { componentVariables, themeVariables } from './themeVariables.ts'

/**
 * The UI kit makes its styles in the browser, component by component, which costs time on every first use. It also
 * ships them ready-made for its default class names, with all values in CSS variables. This plug-in uses those: it
 * cuts them in two files, one for the first screen and one for the rest, and leaves the code that would make them out
 * of the build.
 */

const FIRST_SCREEN = /^(message|alert|move|fade|motion)$/

/** What the icons have beyond the ready-made styles. */
const ICON_RULES = [
  '.anticon[tabindex]{cursor:pointer;}',
  '.anticon-spin{animation:loadingCircle 1s infinite linear;}',
  '@keyframes loadingCircle{to{transform:rotate(360deg);}}',
]

/** Components that nothing else in the kit builds on. Their styles are built only when our code names them. */
const OPTIONAL: Record<string, string[]> = {
  anchor: ['Anchor'],
  border: ['BorderBeam'],
  carousel: ['Carousel'],
  cascader: ['Cascader'],
  color: ['ColorPicker'],
  float: ['FloatButton', 'BackTop'],
  layout: ['Layout'],
  masonry: ['Masonry'],
  mentions: ['Mentions'],
  notification: ['notification'],
  qrcode: ['QRCode'],
  slider: ['Slider', 'ColorPicker'],
  splitter: ['Splitter'],
  tour: ['Tour'],
  transfer: ['Transfer'],
  typography: ['Typography'],
}

/** Parts of class names that come about only where our code names what is behind them. */
const VARIANTS: Record<string, RegExp> = {
  '.ant-col-': /<a-row|(label|wrapper)-?col/i,
  '.ant-menu-dark': /<a-menu/,
  '.ant-menu-horizontal': /<a-menu/,
  '.ant-tabs-bottom': /tab-?(placement|position)/i,
  '.ant-tabs-end': /tab-?(placement|position)/i,
  '.ant-tabs-start': /tab-?(placement|position)/i,
  '-rtl': /direction="rtl"/,
  '-underlined': /underlined/,
}

/** Components in whose place we have one of our own. */
const REPLACED = ['table']

const root = resolve(import.meta.dirname, '..')

/** Rules at the top level of a style sheet, each once. */
function rulesOf(css: string): string[] {
  const rules = new Set<string>()
  let depth = 0
  let start = 0
  for (let i = 0; i < css.length; i += 1) {
    if (css[i] === '{') depth += 1
    else if (css[i] === '}' && (depth -= 1) === 0) {
      rules.add(css.slice(start, i + 1))
      start = i + 1
    }
  }
  return [...rules]
}

/**
 * The kit sets the box model by the class attribute. With such rules every change of a class makes the browser work out
 * the styles of everything below; our own styles set it for all elements instead.
 */
const BOX_MODEL = /^[^{]*\[class[^{]*\{box-sizing:border-box;\}$/

/** The component that a rule belongs to; general rules and animations belong to none. */
function componentOf(rule: string): string | undefined {
  if (rule.startsWith('@keyframes')) return undefined
  return /\.ant-([a-z]+)/.exec(rule)?.[1]
}

/** In a layer, whatever our own styles say holds, however specific the kit's rules are and whenever they arrive. */
const inKitLayer = (rules: string[]) => `@layer kit { ${rules.join('')} }`

const ownCode = (types: RegExp) =>
  ['src', 'packages/ostrel/src'].flatMap((folder) =>
    readdirSync(resolve(root, folder), { recursive: true, encoding: 'utf8' })
      .filter((file) => types.test(file))
      .map((file) => readFileSync(resolve(root, folder, file), 'utf8')),
  )

interface Unused {
  components: string[]
  variants: string[]
}

function unusedStyles(): Unused {
  const code = ownCode(/(?<!\.test|\.d)\.(ts|vue)$/)
  const mentions = /<a-[\w-]+|<A[A-Z]\w+|(?<![\w-])ant-[a-z-]+|\{[^{}]*\} from 'antdv-next'/g
  const named = code
    .flatMap((file) => file.match(mentions) ?? [])
    .join(' ')
    .replaceAll('-', '')
    .toLowerCase()
  return {
    components: Object.keys(OPTIONAL).filter(
      (component) => !OPTIONAL[component]!.some((name) => named.includes(name.toLowerCase())),
    ),
    variants: Object.keys(VARIANTS).filter((part) => !code.some((file) => VARIANTS[part]!.test(file))),
  }
}

/** Whether the rule, or all that stand in it, apply to nothing but such variants. */
function isOfVariant(rule: string, variants: string[]): boolean {
  const selectors = rule.match(/[^{}]+(?=\{)/g)!.filter((selector) => !selector.trim().startsWith('@'))
  return selectors.every((selector) =>
    selector
      .replace(/:not\([^)]*\)/g, '')
      .split(',')
      .every((each) => variants.some((part) => each.includes(part))),
  )
}

async function splitStyles({ components, variants }: Unused): Promise<Record<string, string>> {
  const css = readFileSync(resolve(root, 'node_modules/antdv-next/dist/antd.css'), 'utf8')
  const rules = rulesOf(css).filter(
    (rule) =>
      !BOX_MODEL.test(rule.trim()) &&
      !components.includes(componentOf(rule) ?? '') &&
      !isOfVariant(rule, variants),
  )
  const isFirst = (rule: string) => {
    const component = componentOf(rule)
    return component === undefined || FIRST_SCREEN.test(component)
  }
  const first = rules.filter(isFirst)
  const rest = rules.filter((rule) => !isFirst(rule))
  const neededFirst = variablesIn(first)
  const needed = variablesIn([...rest, ...ownCode(/\.(css|vue)$/)])
  return {
    'virtual:kit-first.css': `@layer base, kit; ${themeVariables()} ${await componentVariables((name) => neededFirst.has(name))} ${inKitLayer([...ICON_RULES, ...first])}`,
    'virtual:kit-rest.css': `${await componentVariables((name) => needed.has(name) && !neededFirst.has(name))} ${inKitLayer(rest)}`,
  }
}

const variablesIn = (code: string[]) => new Set(code.join(' ').match(/--ant-[\w-]+(?=\s*[,)])/g))

interface Node {
  type: string
  start: number
  end: number
  callee?: { name?: string }
  arguments?: Node[]
  [key: string]: unknown
}

const STYLE_MAKERS = new Set(['genStyleHooks', 'genSubStyleComponent', 'genComponentStyleHook'])

/** What every call that registers styles takes after the component's name. */
function styleArguments(node: unknown, found: Node[][] = []): Node[][] {
  if (Array.isArray(node)) for (const child of node) styleArguments(child, found)
  else if (typeof node === 'object' && node !== null) {
    const { type, callee, arguments: args } = node as Node
    if (type === 'CallExpression' && STYLE_MAKERS.has(callee?.name ?? '') && args?.[1])
      found.push(args.slice(1))
    else for (const child of Object.values(node)) styleArguments(child, found)
  }
  return found
}

export function kitStyles(): Plugin {
  /** Made when they are asked for: tests start without them. */
  let styles: Promise<Record<string, string>> | undefined
  return {
    name: 'kit-styles',
    enforce: 'pre',
    buildStart() {
      styles = undefined
    },
    resolveId: (id) => (id.startsWith('virtual:kit-') ? `\0${id}` : undefined),
    async load(id) {
      if (!id.startsWith('\0virtual:kit-')) return undefined
      const unused = this.environment.mode === 'build' ? unusedStyles() : { components: [], variants: [] }
      styles ??= splitStyles({ ...unused, components: [...REPLACED, ...unused.components] })
      return (await styles)[id.slice(1)]
    },
    transform(code, id) {
      if (!/antdv-next\/dist\/.*\/style/.test(id) || !code.includes('gen')) return undefined
      let result = code
      for (const made of styleArguments(this.parse(code)).reverse()) {
        result = `${result.slice(0, made[0]!.start)}${result.slice(made.at(-1)!.end)}`
      }
      return result === code ? undefined : { code: result, map: null }
    },
  }
}
