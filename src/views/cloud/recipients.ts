import type { CloudShareScope } from '@/api/cloud/sharing'

export interface Recipients {
  scope: CloudShareScope
  ids: number[]
}

/**
 * Who gets something, as one value. Two people may change it at the same time, and the number of a person must never end up
 * beside the word for departments.
 */
export const recipientsText = (scope: CloudShareScope, ids: readonly number[] = []): string =>
  `${scope} ${scope === 'COMPANY' ? '' : ids.join()}`

export function readRecipients(text: string): Recipients {
  const [scope, ids] = text.split(' ') as [CloudShareScope, string]
  return { scope, ids: ids ? ids.split(',').map(Number) : [] }
}

export function hasRecipients(text: string): boolean {
  const { scope, ids } = readRecipients(text)
  return scope === 'COMPANY' || ids.length > 0
}
