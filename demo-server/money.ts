/** As the client rounds, on the number as it is stored; but a red amount mirrors its blue one. */
function round(value: number, scale: number): number {
  const whole = Math.round(Math.abs(value) * scale)
  return whole === 0 ? 0 : (Math.sign(value) * whole) / scale
}

/** Money. */
export const round2 = (value: number): number => round(value, 100)

/** Quantities and prices. */
export const round4 = (value: number): number => round(value, 10_000)

/** A sum without the noise of binary fractions. */
export const sumOf = <T>(rows: readonly T[], value: (row: T) => number): number =>
  round4(rows.reduce((sum, row) => sum + value(row), 0))

/** Shares of an amount by weights, in cents that add up to it. */
export function spread(amount: number, weights: readonly number[]): number[] {
  const total = sumOf(weights, Number)
  let [weighed, given] = [0, 0]
  return weights.map((weight) => {
    weighed += weight
    const share = total ? round2(round2((amount * weighed) / total) - given) : 0
    given += share
    return share
  })
}
