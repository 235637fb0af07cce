import type { ConfigProviderProps } from 'antdv-next'
// The build reads this file too, and Node can't load the kit as a whole.
import theme from 'antdv-next/dist/theme/index'

/** The class under which the kit's components find their CSS variables. */
export const THEME_CLASS = 'tavora'

const FONT =
  "-apple-system, BlinkMacSystemFont, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"

export function kitTheme(dark: boolean, isStill = false): ConfigProviderProps['theme'] {
  return {
    algorithm: dark ? theme.darkAlgorithm : theme.defaultAlgorithm,
    hashed: false,
    // The styles come ready-made from the build; only the variables are worked out here.
    zeroRuntime: true,
    cssVar: { key: THEME_CLASS },
    token: {
      colorPrimary: dark ? '#4c8dff' : '#2563eb',
      colorInfo: dark ? '#4c8dff' : '#2563eb',
      colorLink: dark ? '#6ea3ff' : '#2563eb',
      colorTextBase: dark ? '#f4f6fa' : '#0f172a',
      colorBgLayout: dark ? '#101114' : '#f3f5f8',
      ...(dark && {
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
      Menu: { itemHeight: 36, itemMarginInline: 8, iconMarginInlineEnd: 8 },
      Table: { cellPaddingBlock: 12, cellPaddingBlockMD: 8, cellPaddingBlockSM: 4 },
      Tabs: { horizontalMargin: '0 0 12px 0' },
    },
  }
}
