import { onMounted, watch } from 'vue'
import { useRoute } from 'vue-router'

/** Searches the list for what a link from the chat names, on entering the page and whenever the link changes. */
export function useChatKeywordSearch(form: { keyword?: string | null }, search: () => unknown): void {
  const route = useRoute()
  const { path } = route

  function searchLinked() {
    const { chatKeyword } = route.query
    if (route.path !== path || typeof chatKeyword !== 'string') return
    if (!chatKeyword || chatKeyword.length > 200) return
    form.keyword = chatKeyword
    void search()
  }

  onMounted(searchLinked)
  watch([() => route.path, () => route.query.chatKeyword], searchLinked, { flush: 'post' })
}
