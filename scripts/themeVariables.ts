import { token2CSSVar } from '@antdv-next/cssinjs/dist/util/css-variables'
import theme from 'antdv-next/dist/theme/index'
import { ignore, unitless } from 'antdv-next/dist/theme/useToken'
import * as genStyleUtils from 'antdv-next/dist/theme/util/genStyleUtils'
import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { kitTheme, THEME_CLASS } from '../src/theme.ts'

type Tokens = Record<string, unknown>

interface VariableMaker {
  getDefaultToken: Tokens | ((token: Tokens) => Tokens)
  unitless?: Tokens
}

const kit = resolve(import.meta.dirname, '../node_modules/antdv-next/dist')

/** Their styles depend on how they are used, so nothing is noted before. */
const NOTED_ON_USE = ['menu', 'tooltip', 'tree-select']

type VariableMakers = ReadonlyMap<string, VariableMaker>

/** The kit's style files note by themselves how the variables of their components are made; see the patch of `antdv-next`. */
async function noteMakers(): Promise<VariableMakers> {
  const files = readdirSync(kit, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => /\/style\/.*\.js$/.test(file))
  for (const file of files) {
    const { default: use } = await import(pathToFileURL(resolve(kit, file)).href)
    if (NOTED_ON_USE.some((component) => file === `${component}/style/index.js`)) use()
  }
  return (genStyleUtils as unknown as { variableMakers: VariableMakers }).variableMakers
}

const inCapitals = (token: string) => token.charAt(0).toUpperCase() + token.slice(1)

function declare(tokens: Tokens, hasNoUnit: Tokens = unitless): string[] {
  return Object.entries(tokens)
    .filter(([token, value]) => !(token in ignore) && ['string', 'number'].includes(typeof value))
    .map(([token, value]) => {
      const unit = typeof value === 'number' && !(token in hasNoUnit) ? 'px' : ''
      return `${token2CSSVar(token, 'ant')}:${String(value)}${unit}`
    })
}

/** Declarations by their selector. */
type Rules = ReadonlyMap<string, ReadonlySet<string>>

type Mode = readonly [dark: boolean, isStill?: boolean]
const LIGHT: Mode = [false]
const DARK: Mode = [true]
const STILL: Mode = [false, true]

const generalTokens = (mode: Mode) => theme.getDesignToken(kitTheme(...mode)) as unknown as Tokens

const generalRules = (mode: Mode): Rules => new Map([[':root', new Set(declare(generalTokens(mode)))]])

/** What is a component's own stands on the root, too; where it changes a general token, that is its own affair. */
function componentRules(makers: VariableMakers, mode: Mode): Rules {
  const general = generalTokens(mode)
  const root = new Set<string>()
  const rules = new Map([[':root', root]])
  for (const [component, { getDefaultToken, unitless: ownUnitless }] of makers) {
    const chosen = (kitTheme(...mode)?.components as Record<string, Tokens> | undefined)?.[component] ?? {}
    const defaults =
      typeof getDefaultToken === 'function' ? getDefaultToken({ ...general, ...chosen }) : getDefaultToken
    const named = (tokens: Tokens) =>
      Object.fromEntries(
        Object.keys(defaults)
          .filter((token) => token in tokens)
          .map((token) => [component + inCapitals(token), tokens[token]]),
      )
    const hasNoUnit = { ...unitless, ...named({ ...ownUnitless, zIndexPopup: true }) }
    for (const line of declare(named({ ...defaults, ...chosen }), hasNoUnit)) root.add(line)

    const changed = Object.entries(chosen).filter(([token]) => !(token in defaults))
    const name = `ant-${token2CSSVar(component).slice(2)}`
    if (changed.length) {
      rules.set(
        `.${THEME_CLASS}:is(.${name}, .${name}-css-var)`,
        new Set(declare(Object.fromEntries(changed))),
      )
    }
  }
  return rules
}

function styleSheet(rulesOf: (mode: Mode) => Rules, isWanted: (variable: string) => boolean): string {
  const light = rulesOf(LIGHT)
  const write = (rules: Rules, condition = '', known?: Rules) =>
    [...rules]
      .map(([selector, lines]) => {
        const wanted = [...lines].filter(
          (line) => isWanted(line.slice(0, line.indexOf(':'))) && !known?.get(selector)?.has(line),
        )
        const within =
          selector === ':root' || !condition ? selector + condition : `:root${condition} ${selector}`
        return wanted.length ? `${within}{${wanted.join(';')}}` : ''
      })
      .join('')
  return [
    write(light),
    write(rulesOf(DARK), "[data-theme='dark']", light),
    `@media (prefers-reduced-motion: reduce){${write(rulesOf(STILL), '', light)}}`,
  ].join('')
}

/**
 * The kit's tokens as CSS variables of the document's root. Our own styles are made of them, and so have them from the
 * first moment, also on a page where no component of the kit has worked them out.
 */
export const themeVariables = () => styleSheet(generalRules, () => true)

/** Those of the kit's components, which have no others: the patched kit makes none in the browser. */
export async function componentVariables(isWanted: (variable: string) => boolean): Promise<string> {
  const makers = await noteMakers()
  return styleSheet((mode) => componentRules(makers, mode), isWanted)
}
