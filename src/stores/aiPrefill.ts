import type { AiExtraction } from '@/api/ai/extract'

const LIFETIME = 600_000

/** A result on its way from the extraction page to the page of its form. */
let waiting: { result: AiExtraction; at: number } | undefined

export function stashAiPrefill(result: AiExtraction): void {
  waiting = { result, at: Date.now() }
}

/** Gives a result out once, and only to its own form. */
export function takeAiPrefill(form: string): AiExtraction | undefined {
  if (waiting?.result.form !== form || Date.now() - waiting.at > LIFETIME) return undefined
  const { result } = waiting
  waiting = undefined
  return result
}

/** At sign-out, so that the next user gets nothing of the last one's documents. */
export function clearAiPrefill(): void {
  waiting = undefined
}
