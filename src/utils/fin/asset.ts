/** "Department · person", as lists say who uses an asset. */
export const holderText = (dept?: string | null, person?: string | null): string =>
  `${dept || '-'}${person ? ` · ${person}` : ''}`

export const wholePercent = (part: number, whole: number): number =>
  whole ? Math.round((part * 100) / whole) : 0
