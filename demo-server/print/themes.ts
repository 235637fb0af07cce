/** How a printed document looks beside its layout. */
export interface Theme {
  accent: string
  /** Behind the table's head, and behind the fields where `panel` is set. */
  fill: string
  headText: string
  /** Lines around every cell, or below the rows only. */
  grid: 'cells' | 'rows'
  line: string
  /** The fields stand on a filled panel. */
  panel?: boolean
  /** A filled band across the page that holds the title. */
  band?: boolean
  /** Rules below the title. */
  rules?: 1 | 2
  /** The colour of the paper. */
  paper?: string
  /** A bar beside the title. */
  bar?: boolean
}

export const themes: Record<string, Theme> = {
  standard: { accent: '#000000', fill: '#f2f2f2', headText: '#000000', grid: 'cells', line: '#666666' },
  document: { accent: '#202020', fill: '#ffffff', headText: '#202020', grid: 'rows', line: '#202020' },
  panels: {
    accent: '#205c43',
    fill: '#dceddf',
    headText: '#205c43',
    grid: 'rows',
    line: '#b5d3bd',
    panel: true,
  },
  ledger: {
    accent: '#2b64a0',
    fill: '#cfe2f4',
    headText: '#2b64a0',
    grid: 'cells',
    line: '#2b64a0',
    rules: 2,
  },
  emphasis: {
    accent: '#b52c30',
    fill: '#f7efef',
    headText: '#b52c30',
    grid: 'cells',
    line: '#c98a8c',
    rules: 2,
  },
  graphite: {
    accent: '#252a33',
    fill: '#252a33',
    headText: '#ffffff',
    grid: 'rows',
    line: '#c3c7ce',
    band: true,
  },
  parchment: {
    accent: '#705634',
    fill: '#e9dcc2',
    headText: '#705634',
    grid: 'cells',
    line: '#b9a078',
    paper: '#fcf8ee',
    rules: 1,
  },
  precision: {
    accent: '#332b20',
    fill: '#f9bd72',
    headText: '#332b20',
    grid: 'cells',
    line: '#b9ab97',
    bar: true,
  },
  violet: {
    accent: '#7854a2',
    fill: '#f0eaf7',
    headText: '#7854a2',
    grid: 'rows',
    line: '#cdbce0',
    panel: true,
  },
}

export const themeOf = (name: string): Theme => themes[name] ?? themes.standard!
