/*
 * Computes the contrast of the theme's text colours on their backgrounds, in light and in dark,
 * and fails with the list of pairs below 4.5. The colours are the final tokens, after the kit's
 * algorithm and this project's replacements.
 */
import theme from 'antdv-next/dist/theme/index'
import { describe, expect, it } from 'vitest'
import { kitTheme } from './theme'

/**
 * Short hex is doubled first, `#fff` to `#ffffff`. Other notations give their numbers as they
 * stand, so `rgba(15, 23, 42, 0.74)` has its opacity as a fourth value.
 */
function channels(colour: string): number[] {
  if (!colour.startsWith('#')) return colour.match(/[\d.]+/g)!.map(Number)
  const digits = colour.length === 4 ? colour.replace(/\w/g, '$&$&') : colour
  return digits.match(/\w\w/g)!.map((pair) => parseInt(pair, 16))
}

function luminance(rgb: number[]): number {
  const [red, green, blue] = rgb.map((value) => ((value / 255 + 0.055) / 1.055) ** 2.4)
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

function contrast(text: string, background: string): number {
  const [front, back] = [channels(text), channels(background)]
  const alpha = front[3] ?? 1
  // Translucent text is mixed with what lies behind it: a red of 15 at 0.74 on white is seen as 15
  // × 0.74 + 255 × 0.26 = 77.4.
  const seen = back.slice(0, 3).map((value, index) => front[index]! * alpha + value * (1 - alpha))
  const [darker, lighter] = [luminance(seen), luminance(back)].toSorted((a, b) => a - b)
  return (lighter! + 0.05) / (darker! + 0.05)
}

const STATES = ['Primary', 'Info', 'Success', 'Warning', 'Error'].map((state) => `color${state}`)
const TEXTS = [
  'colorText',
  'colorTextSecondary',
  'colorTextTertiary',
  'colorTextPlaceholder',
  'colorLink',
  'colorLinkHover',
]
const SURFACES = ['colorBgContainer', 'colorBgLayout', 'colorBgElevated', 'colorPrimaryBg']
const TAGS = 'blue purple cyan green magenta pink red orange yellow volcano geekblue lime gold'.split(' ')

describe.each([false, true])('the theme (dark: %s)', (dark) => {
  it('has no text that is too pale for its background', () => {
    const tokens = theme.getDesignToken(kitTheme(dark)) as unknown as Record<string, string>
    const pairs = [
      ...[...TEXTS, ...STATES].flatMap((text) => SURFACES.map((surface) => [text, surface])),
      ...STATES.map((state) => [state, `${state}Bg`]),
      ...[...STATES, 'colorPrimaryHover', 'colorErrorHover'].map((solid) => ['colorTextLightSolid', solid]),
      ...TAGS.map((tag) => [`${tag}7`, `${tag}1`]),
    ]
    // The negated comparison also catches a ratio that is `NaN`, which `ratio < 4.5` would let
    // through.
    const pale = pairs
      .map(([text, surface]) => ({ text, surface, ratio: contrast(tokens[text!]!, tokens[surface!]!) }))
      .filter(({ ratio }) => !(ratio >= 4.5))
    expect(pale).toEqual([])
  })
})
