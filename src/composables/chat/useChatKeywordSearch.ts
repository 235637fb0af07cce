import { useRouteRequest } from '../useRouteRequest'

/** Searches the list for what a link from the chat names. */
export function useChatKeywordSearch(form: { keyword?: string | null }, search: () => unknown): void {
  useRouteRequest(
    ['chatKeyword'],
    ({ chatKeyword }) => {
      form.keyword = chatKeyword
      void search()
    },
    ({ chatKeyword = '' }) => chatKeyword.length <= 200,
  )
}
