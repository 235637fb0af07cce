import theme from 'antdv-next/dist/theme/index'
import { ignore, unitless } from 'antdv-next/dist/theme/useToken'
import { kitTheme } from '../src/theme.ts'

/** `borderRadiusLG` is `--ant-border-radius-lg`, `fontSizeHeading1` is `--ant-font-size-heading-1`. */
const variableOf = (token: string) =>
  `--ant-${(token.match(/[A-Z]+(?![a-z])|[A-Z]?[a-z]+|\d+/g) ?? []).join('-').toLowerCase()}`

function declarations(dark: boolean, isStill = false): string[] {
  return Object.entries(theme.getDesignToken(kitTheme(dark, isStill)))
    .filter(([token, value]) => !(token in ignore) && typeof value !== 'boolean')
    .map(([token, value]) => {
      const unit = typeof value === 'number' && !(token in unitless) ? 'px' : ''
      return `${variableOf(token)}:${value}${unit}`
    })
}

/**
 * The kit's tokens as CSS variables of the document's root. Our own styles are made of them, and so have them from the
 * first moment, also on a page where no component of the kit has worked them out.
 */
export function themeVariables(): string {
  const light = declarations(false)
  const changes = (other: string[]) => [...new Set(other)].filter((line) => !light.includes(line)).join(';')
  return `
    :root { ${[...new Set(light)].join(';')} }
    :root[data-theme='dark'] { ${changes(declarations(true))} }
    @media (prefers-reduced-motion: reduce) { :root { ${changes(declarations(false, true))} } }`
}
