/** What a test runner tells `scripts/check.ts` while it works, by lines among its errors. */
export interface Told {
  total?: number
  done?: number
  /** The name of a test that has failed. */
  failed?: string
}

const MARK = '@progress '

export const tell = (told: Told): boolean => process.stderr.write(`${MARK}${JSON.stringify(told)}\n`)

export const toldBy = (line: string): Told | undefined =>
  line.startsWith(MARK) ? (JSON.parse(line.slice(MARK.length)) as Told) : undefined
