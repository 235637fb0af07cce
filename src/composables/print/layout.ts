/*
 * Holds the papers, themes and defaults that print settings choose from, and resolves saved
 * settings to the measures of a print job. resolvePrintLayout looks the paper up by its `value`,
 * fills what is missing or unusable from the defaults, and swaps the sides last. Labels are
 * getters, so they are translated when read and not when the module loads.
 */
import type { PrintLayout, PrintTemplateSettings } from '@/api/system/print'
import { translate } from '@/utils/i18n'

/** The settings record that all documents share. */
export const PRINT_COMMON_KEY = '_common'
export const DEFAULT_PRINT_MARGIN = 10
export const DEFAULT_PRINT_FONT_SIZE = 10
export const DEFAULT_PRINT_THEME = 'standard'

export interface PaperSize {
  value: string
  readonly label: string
  /** Millimetres, like the height. */
  width: number
  height: number
}

/**
 * Without a `nameKey` the value itself is the name, as for 'A4'.
 */
function paper(value: string, width: number, height: number, nameKey?: string): PaperSize {
  return {
    value,
    width,
    height,
    get label() {
      const name = nameKey ? translate(nameKey) : value
      return translate('print.paper.size', { name, size: `${width} × ${height}` })
    },
  }
}

/** The sheets of 241 mm are continuous forms. */
export const PAPER_SIZES: readonly PaperSize[] = [
  paper('A4', 210, 297),
  paper('A5', 148, 210),
  paper('B5', 176, 250),
  paper('241x280', 241, 280, 'print.paper.continuous1'),
  paper('241x140', 241, 140, 'print.paper.continuous2'),
  paper('241x93', 241, 93, 'print.paper.continuous3'),
  {
    value: 'custom',
    width: 210,
    height: 297,
    // Has no size in its label because the settings bring it; the 210 × 297 here only fill in for
    // sides that are missing.
    get label() {
      return translate('print.paper.custom')
    },
  },
]

/** The colours are for swatches; the server draws the theme that a job names. */
export const PRINT_THEMES = [
  { value: 'standard', accent: '#000000', fill: '#f2f2f2' },
  { value: 'document', accent: '#202020', fill: '#ffffff' },
  { value: 'panels', accent: '#205c43', fill: '#dceddf' },
  { value: 'ledger', accent: '#2b64a0', fill: '#cfe2f4' },
  { value: 'emphasis', accent: '#b52c30', fill: '#f7efef' },
  { value: 'graphite', accent: '#ffffff', fill: '#252a33' },
  { value: 'parchment', accent: '#705634', fill: '#e9dcc2' },
  { value: 'precision', accent: '#332b20', fill: '#f9bd72' },
  { value: 'violet', accent: '#7854a2', fill: '#f0eaf7' },
] as const

export function resolvePrintLayout(settings: PrintTemplateSettings = {}): PrintLayout {
  // A missing or unknown paper, such as 'Letter', becomes the first of the list, A4.
  const size = PAPER_SIZES.find(({ value }) => value === settings.paper) ?? PAPER_SIZES[0]!
  const custom = size.value === 'custom'
  // Sides in the settings count for custom paper alone. An empty text or 0 gives 0 and a text that
  // is no number gives NaN; both fall back to the paper's own side.
  const width = (custom && Number(settings.paperWidth)) || size.width
  const height = (custom && Number(settings.paperHeight)) || size.height
  // Swaps the sides without comparing them, so a form of 241 × 93 comes out 93 wide and 241 high.
  // In the result, margin falls back only on null or undefined, because 0 is a valid margin, while
  // a font size of 0 or an empty theme counts as not set.
  const landscape = settings.orientation === 'landscape'
  return {
    width: landscape ? height : width,
    height: landscape ? width : height,
    margin: settings.margin ?? DEFAULT_PRINT_MARGIN,
    fontSize: settings.fontSize || DEFAULT_PRINT_FONT_SIZE,
    theme: settings.theme || DEFAULT_PRINT_THEME,
  }
}
