import { useRouteRequest } from '../useRouteRequest'

/** Opens the record that a link from the chat names. */
export function useChatDocumentLink(kind: string, open: (id: string) => unknown): void {
  useRouteRequest(
    ['chatId', 'chatKind'],
    ({ chatId }) =>
      // A record that can't be opened leaves the list; the page has said why.
      Promise.resolve(chatId!)
        .then(open)
        .catch(() => undefined),
    ({ chatId = '', chatKind }) => chatKind === kind && /^[\w-]{1,100}$/.test(chatId),
  )
}
