import { nextTick, onMounted, watch } from 'vue'
import { useRoute } from 'vue-router'

/** Opens the record that a link from the chat names, on entering the page and whenever the link changes. */
export function useChatDocumentLink(kind: string, open: (id: string) => unknown): void {
  const route = useRoute()
  const { path } = route

  function openLinked() {
    const { chatKind, chatId } = route.query
    if (route.path !== path || chatKind !== kind) return
    if (typeof chatId !== 'string' || !/^[\w-]{1,100}$/.test(chatId)) return
    // A record that can't be opened leaves the list; the page has said why.
    Promise.resolve(chatId)
      .then(open)
      .catch(() => undefined)
  }

  onMounted(() => nextTick(openLinked))
  watch([() => route.path, () => route.query.chatKind, () => route.query.chatId], openLinked, {
    flush: 'post',
  })
}
