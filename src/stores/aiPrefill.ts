import type { AiExtraction } from '@/api/ai/extract'
import { markOngoing } from '@/utils/ongoing'

const LIFETIME = 600_000

/** A result on its way from the extraction page to the page of its form. */
let waiting: { result: AiExtraction; end: ReturnType<typeof setTimeout> } | undefined

export function stashAiPrefill(result: AiExtraction): void {
  clearAiPrefill()
  waiting = { result, end: setTimeout(clearAiPrefill, LIFETIME) }
  // A new release would load the form's page anew.
  markOngoing(result, true)
}

/** Gives a result out once, and only to its own form. */
export function takeAiPrefill(form: string): AiExtraction | undefined {
  const result = waiting?.result
  if (result?.form !== form) return undefined
  clearAiPrefill()
  return result
}

/** At sign-out, too, so that the next user gets nothing of the last one's documents. */
export function clearAiPrefill(): void {
  clearTimeout(waiting?.end)
  markOngoing(waiting?.result, false)
  waiting = undefined
}
