/**
 * Whether each word that somebody looks for stands in one of these texts. So what was copied from a select
 * ("C0002 名称（规格）") finds its record, and a number those who type it with blanks.
 */
export function isFound(wanted: string | undefined, ...texts: (string | null | undefined)[]): boolean {
  const words = (wanted ?? '').toLowerCase().split(/[\s()（）]+/)
  const lower = texts.map((text) => (text ?? '').toLowerCase())
  return words.every((word) => lower.some((text) => text.includes(word)))
}
