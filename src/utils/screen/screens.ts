/*
 * Builds the list of screens from the `ScreenKey` enum and finds them by key, next to the shared
 * constants for size, intervals and colours. The labels are translated once, while the module
 * loads, so a later change of language doesn't reach them.
 */
import { ScreenKey } from '@/enums'
import { translate } from '@/utils/i18n'

/** Every screen is laid out for this size and scaled to the window. */
export const SCREEN_WIDTH = 1920
export const SCREEN_HEIGHT = 1080

export const DEFAULT_INTERVAL = 60
export const MIN_INTERVAL = 10
export const MAX_INTERVAL = 3600

export const SCREEN_COLORS = {
  cyan: '#00e4ff',
  blue: '#3d8bff',
  green: '#2fe6a5',
  orange: '#ffb03a',
  red: '#ff5b5b',
  purple: '#a77bff',
  text: 'rgba(225, 238, 255, 0.92)',
  sub: 'rgba(160, 190, 230, 0.7)',
}

const { cyan, green, orange, purple, blue, red } = SCREEN_COLORS

export const SCREEN_SERIES_COLORS = [cyan, green, orange, purple, blue, red, '#ff7ad9', '#7cf06b']

export interface ScreenDescriptor {
  key: ScreenKey
  label: string
  desc: string
}

/**
 * A new enum member appears here by itself, but needs two texts: one under its lower-case key, one
 * with `Desc` added.
 */
export const SCREENS: ScreenDescriptor[] = Object.values(ScreenKey).map((key) => ({
  key,
  label: translate(`screen.screens.${key.toLowerCase()}`),
  desc: translate(`screen.screens.${key.toLowerCase()}Desc`),
}))

/** These can be limited to one work centre. */
export const WORK_CENTER_SCREENS: string[] = [ScreenKey.FACTORY, ScreenKey.PROGRESS]

export const findScreen = (key: string) => SCREENS.find((screen) => screen.key === key)

/**
 * An unknown key stands for its own label.
 */
export const screenLabel = (key: string): string => findScreen(key)?.label ?? key
