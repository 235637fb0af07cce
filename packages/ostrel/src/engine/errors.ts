/**
 * The one error type of the library. `code` is what programs test, `message` is for people, and `recoverable`
 * says that trying again later can succeed.
 */
export class OstrelError extends Error {
  override readonly name = 'OstrelError'
  declare readonly serverMessage?: string
  declare readonly diagnostics?: unknown

  constructor(
    readonly code: string,
    message: string = code,
    readonly recoverable = false,
    serverMessage?: string,
    diagnostics?: unknown,
  ) {
    super(message)
    if (serverMessage !== undefined) this.serverMessage = serverMessage
    if (diagnostics !== undefined) this.diagnostics = diagnostics
  }
}

export function check(condition: unknown, code = 'invalid_argument', message = code): asserts condition {
  if (!condition) throw new OstrelError(code, message)
}

export function toOstrelError(failure: unknown): OstrelError {
  return failure instanceof OstrelError ? failure : new OstrelError('operation_failed', undefined, true)
}

/** After these there is nothing to go on with. */
export const GRAVE_CODES: readonly string[] = [
  'session_changed',
  'disposed',
  'storage_closed',
  'stale_writer',
  'authentication_required',
  'http_401',
]
