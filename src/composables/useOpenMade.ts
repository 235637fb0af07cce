import { onActivated } from 'vue'
import { useRoute, useRouter, type RouteLocationRaw } from 'vue-router'

/** Opens what an action has made, unless its user has gone on to another page while the server worked. */
export function useOpenMade(): (made: RouteLocationRaw) => Promise<unknown> {
  const route = useRoute()
  const router = useRouter()
  let { path } = route
  // A part of the page may have come only after its user had left.
  onActivated(() => void (path = route.path))
  return async (made) => route.path === path && router.push(made)
}
