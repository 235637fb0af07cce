import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** Opens a form for the id that another page has put into the address, once: a reload doesn't open it again. */
export function useLinkedForm(key: string, open: (id: number) => unknown): void {
  const route = useRoute()
  const router = useRouter()
  const { path } = route

  watch(
    () => (route.path === path ? Number(route.query[key]) : 0),
    async (id) => {
      if (!id) return
      await router.replace({ path, query: { ...route.query, [key]: undefined } })
      if (route.path === path) await open(id)
    },
    { immediate: true },
  )
}
