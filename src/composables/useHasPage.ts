import { inject } from 'vue'
import { routerKey, type RouteLocationRaw } from 'vue-router'

/** Whether the signed-in user has the page of an address. What leads there in other ways than `<page-link>` asks by this. */
export function useHasPage(): (address?: RouteLocationRaw | null) => boolean {
  const router = inject(routerKey, undefined)
  return (address) => Boolean(address && router && router.resolve(address).name !== 'NotFound')
}
