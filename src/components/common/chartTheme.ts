import type { ChartOption } from '@/utils/chart'

const PALETTE = [
  '#1677ff',
  '#52c41a',
  '#faad14',
  '#f5222d',
  '#722ed1',
  '#13c2c2',
  '#eb2f96',
  '#fa8c16',
  '#2f54eb',
  '#a0d911',
]

/** How many series or slices the chart tells apart by colour. */
function coloursNeeded({ series }: ChartOption): number {
  const all = [series ?? []].flat()
  return Math.max(all.length, ...all.map(({ type, data }) => (type === 'pie' ? (data?.length ?? 0) : 0)))
}

/** Beyond the palette its colours come again in ever lighter and darker shades, so that none stands for two things. */
function colours(count: number): string[] {
  return Array.from({ length: Math.max(count, PALETTE.length) }, (_, index) => {
    const round = Math.floor(index / PALETTE.length)
    const shade = round % 2 ? 255 : 0
    const share = 1 - 0.62 ** Math.ceil(round / 2)
    const mixed = PALETTE[index % PALETTE.length]!.match(/\w\w/g)!.map((part) =>
      Math.round(parseInt(part, 16) * (1 - share) + shade * share),
    )
    return round ? `rgb(${mixed.join()})` : PALETTE[index]!
  })
}

/** `screen` is the dark of the big screens, whose lines glow blue. */
export type ChartTheme = 'light' | 'dark' | 'screen'

const LINE_COLORS: Record<ChartTheme, string> = {
  light: '#e8e8e8',
  dark: '#303033',
  screen: 'rgba(80, 160, 255, 0.15)',
}

/** The page's description on top of what all charts share; each member that the page sets counts whole. */
export function themedOption(option: ChartOption, theme: ChartTheme): ChartOption {
  const color = theme === 'light' ? 'rgba(0,0,0,0.65)' : 'rgba(255,255,255,0.65)'
  const lineStyle = { color: LINE_COLORS[theme] }
  const axisColors = { axisLabel: { color }, axisLine: { lineStyle }, splitLine: { lineStyle } }

  const themed: ChartOption = {
    color: colours(coloursNeeded(option)),
    backgroundColor: 'transparent',
    textStyle: { color },
    tooltip: { confine: true },
    ...option,
  }
  // On a phone a tooltip that leaves the chart leaves the screen.
  if (option.tooltip)
    themed.tooltip = [option.tooltip].flat().map((tooltip) => ({ confine: true, ...tooltip }))
  if (option.legend) {
    themed.legend = [option.legend].flat().map((legend) => ({
      // Pages leave room for the legend above the chart; the library would put it below.
      ...(legend.bottom === undefined && { top: 0 }),
      ...legend,
      textStyle: { color, ...legend.textStyle },
    }))
  }
  if (option.xAxis) themed.xAxis = [option.xAxis].flat().map((axis) => ({ ...axisColors, ...axis }))
  if (option.yAxis) themed.yAxis = [option.yAxis].flat().map((axis) => ({ ...axisColors, ...axis }))
  return themed
}
