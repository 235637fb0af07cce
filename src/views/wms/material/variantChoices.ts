/** Counts the combinations of one value per attribute that no variant has yet. */
export function countNewVariants(
  choices: number[][],
  variants: { values: Record<number, number> }[],
): number {
  if (!choices.length) return 0
  const all = choices.reduce((product, values) => product * values.length, 1)
  const known = new Set(
    variants
      .map(({ values }) => Object.values(values).map(Number))
      .filter((ids) => ids.length === choices.length)
      .filter((ids) => choices.every((values) => values.some((id) => ids.includes(id))))
      .map((ids) => ids.toSorted((a, b) => a - b).join()),
  )
  return all - known.size
}
