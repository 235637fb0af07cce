import type { IntegerText } from './integers'
import type { ImMessage } from './records'
import type { ImLocalStore } from './store'

export interface ImHistoryCursor {
  anchorSequence: IntegerText
  direction: 'older' | 'newer'
  includeAnchor: boolean
}

export interface ImHistoryPage {
  /** Ascending by sequence. */
  messages: ImMessage[]
  nextCursor: ImHistoryCursor | null
  hasMore: boolean
  /** A gap was filled from the service during this call. */
  repairedGap: boolean
  /** The store covers the whole window. */
  complete: boolean
}

/** The client's authenticated request to the service; answers the envelope's data. */
export type ImHttp = (
  method: string,
  path: string,
  body?: unknown,
  query?: Record<string, unknown>,
) => Promise<unknown>

/** `guard` fails once the session has changed or the client is gone; it is called after every wait. */
export declare function loadHistoryPage(
  store: ImLocalStore,
  http: ImHttp,
  name: 'messages.load' | 'messages.loadAround',
  args: Record<string, unknown>,
  guard: () => void,
): Promise<ImHistoryPage>
