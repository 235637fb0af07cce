/** One figure against its budget; the smaller the better. */
export interface Measure {
  name: string
  value: number
  unit: string
  budget: number
}

/** Milliseconds. */
export const BUDGETS = {
  firstList: 350,
  nextList: 150,
  openList: 120,
  firstRows: 500,
  scrollTask: 50,
  document: 1000,
  input: 32,
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Bytes and requests are limits; a time is kept within a tenth of its budget. */
export const isKept = ({ value, unit, budget }: Measure) => value <= budget * (unit === 'ms' ? 1.1 : 1)

export function describe(measure: Measure): string {
  const { name, value, unit, budget } = measure
  const figure = (number: number) => `${number.toFixed(unit === 'MB' ? 1 : 0)} ${unit}`.trim().padStart(9)
  return `${isKept(measure) ? '✓' : '✗'} ${name.padEnd(64)} ${figure(value)}   budget ${figure(budget)}`
}
