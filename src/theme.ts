import { theme, type ConfigProviderProps } from 'antdv-next'

/** The class on the document's root that carries the kit's CSS variables, so that our own styles can use them. */
export const THEME_CLASS = 'tavora'

const FONT =
  "-apple-system, BlinkMacSystemFont, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif"

export function kitTheme(dark: boolean): ConfigProviderProps['theme'] {
  return {
    algorithm: dark ? theme.darkAlgorithm : theme.defaultAlgorithm,
    hashed: false,
    // The styles come ready-made from the build; only the variables are worked out here.
    zeroRuntime: true,
    cssVar: { key: THEME_CLASS },
    token: {
      colorPrimary: '#2563eb',
      colorInfo: '#2563eb',
      colorTextBase: dark ? '#fff' : '#0f172a',
      colorBgLayout: dark ? '#0d0f12' : '#f3f5f8',
      ...(dark && { colorBgBase: '#15181d' }),
      borderRadius: 6,
      fontFamily: FONT,
      // Short motions: the kit's durations are multiples of this unit.
      motionUnit: 0.06,
      wireframe: false,
    },
    components: {
      Menu: { itemHeight: 36, itemMarginInline: 8, iconMarginInlineEnd: 8 },
      Table: { cellPaddingBlock: 12, cellPaddingBlockMD: 8, cellPaddingBlockSM: 4 },
      Tabs: { horizontalMargin: '0 0 12px 0' },
    },
  }
}
