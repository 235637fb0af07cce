import type { ConfigProviderProps } from 'antdv-next'
// The build reads this file too, and Node can't load the kit as a whole.
import theme from 'antdv-next/dist/theme/index'

/** The class under which the kit's components find their CSS variables; the patch of `antdv-next` names it, too. */
export const THEME_CLASS = 'tavora'

const FONT =
  "-apple-system, BlinkMacSystemFont, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"

type Algorithm = typeof theme.defaultAlgorithm

/**
 * The kit's own colours are too pale to read. With these, every colour for text has a contrast of 4.5 to the surfaces
 * and to its own tinted background; only `colorTextQuaternary` is left for what is disabled or mere decoration.
 */
const READABLE = {
  light: {
    colorTextSecondary: 'rgba(15, 23, 42, 0.74)',
    colorTextTertiary: 'rgba(15, 23, 42, 0.63)',
    colorLinkHover: '#1d4ed8',
    colorPrimaryHover: '#1d56d8',
    colorErrorHover: '#b91c1c',
    ...status('Primary', '#2260e6', '#eff6ff', '#a3c4ff'),
    ...status('Info', '#2260e6', '#eff6ff', '#a3c4ff'),
    ...status('Success', '#147a3a', '#effcf3', '#a7e3ba'),
    ...status('Warning', '#ad4f08', '#fff8e8', '#f7d58a'),
    ...status('Error', '#cf2020', '#fef2f2', '#fbc4c4'),
  },
  dark: {
    colorTextSecondary: 'rgba(244, 246, 250, 0.7)',
    colorTextTertiary: 'rgba(244, 246, 250, 0.56)',
    colorLink: '#6ea3ff',
    colorLinkHover: '#9cc0ff',
    colorPrimaryHover: '#8fb8ff',
    colorErrorHover: '#ffa09c',
    ...status('Primary', '#6ea3ff', '#1a2947', '#34558f'),
    ...status('Info', '#6ea3ff', '#1a2947', '#34558f'),
    ...status('Success', '#5cc46f', '#16281b', '#285233'),
    ...status('Warning', '#e8b339', '#2b2111', '#594214'),
    ...status('Error', '#ff7d78', '#2f1a1c', '#6b2d2e'),
  },
}

function status(name: string, colour: string, background: string, border: string) {
  const token = `color${name}`
  return { [token]: colour, [`${token}Text`]: colour, [`${token}Bg`]: background, [`${token}Border`]: border }
}

/** A tag's text is the seventh shade of its colour; these need a later one. */
const TAG_SHADES = {
  light: { volcano: 8, orange: 8, gold: 9, yellow: 9, lime: 9, green: 8, cyan: 8 },
  dark: { purple: 8, geekblue: 8 },
}

function readable(mode: 'light' | 'dark'): Algorithm {
  return (seed) => {
    const tokens = (mode === 'dark' ? theme.darkAlgorithm : theme.defaultAlgorithm)(seed)
    const shades = Object.entries(TAG_SHADES[mode]).flatMap(([colour, shade]) =>
      [`${colour}7`, `${colour}-7`].map((name) => [name, tokens[`${colour}${shade}` as keyof typeof tokens]]),
    )
    return { ...tokens, ...Object.fromEntries(shades), ...READABLE[mode] }
  }
}

const ALGORITHMS = { light: readable('light'), dark: readable('dark') }

/** What stands on grey or on a picture stays white in the dark. */
const WHITE_TEXT = { colorTextLightSolid: '#fff' }

export function kitTheme(dark: boolean, isStill = false): ConfigProviderProps['theme'] {
  return {
    algorithm: ALGORITHMS[dark ? 'dark' : 'light'],
    hashed: false,
    cssVar: { key: THEME_CLASS },
    token: {
      colorPrimary: dark ? '#4c8dff' : '#2563eb',
      colorInfo: dark ? '#4c8dff' : '#2563eb',
      colorLink: dark ? '#6ea3ff' : '#2260e6',
      colorTextBase: dark ? '#f4f6fa' : '#0f172a',
      colorBgLayout: dark ? '#101114' : '#f3f5f8',
      colorTextPlaceholder: READABLE[dark ? 'dark' : 'light'].colorTextTertiary,
      ...(dark && {
        // Colours bright enough to be read in the dark are too bright for white text on them.
        colorTextLightSolid: '#0b1220',
        colorBgContainer: '#191b20',
        colorBgElevated: '#23262c',
        colorBorder: '#3a3e47',
        colorBorderSecondary: '#292c33',
      }),
      borderRadius: 6,
      fontFamily: FONT,
      // Short motions, or none for those who ask for less: the kit's durations are multiples of this unit.
      motionUnit: isStill ? 0 : 0.06,
      wireframe: false,
    },
    components: {
      Avatar: WHITE_TEXT,
      Image: WHITE_TEXT,
      Tooltip: WHITE_TEXT,
      Modal: { headerMarginBottom: 16 },
      Menu: { itemHeight: 36, itemMarginInline: 8, iconMarginInlineEnd: 8 },
      Table: { cellPaddingBlock: 12, cellPaddingBlockMD: 8, cellPaddingBlockSM: 4 },
      Tabs: { horizontalMargin: '0 0 12px 0' },
    },
  }
}
