import { watch } from 'vue'
import { useRoute, useRouter, type LocationQuery } from 'vue-router'

/** By name when they are texts, or ticks, which begin as false and are `1` in the address. */
export type AddressFilters<Query extends object> =
  (keyof Query & string)[] | ((address: LocationQuery) => Partial<Query>)

/**
 * Fills the query with the filters that the page's address gives, and searches anew when a page that is still open is called
 * with others. The result takes those out of the address that the query no longer has.
 */
export function useAddressFilters<Query extends object>(
  query: Query,
  filters: AddressFilters<Query>,
  search: (given: Partial<Query>) => void,
): () => void {
  const route = useRoute()
  const router = useRouter()
  const { path } = route
  let applied = given()
  Object.assign(query, Object.fromEntries(applied))

  function given(): [string, unknown][] {
    return Object.entries(filtersOf(route.query)).filter(([, value]) => value !== undefined)
  }

  function filtersOf(address: LocationQuery): Partial<Query> {
    if (!Array.isArray(filters)) return filters(address)
    const entries = filters.map((name) => [name, valueOf(name, address[name]?.toString())])
    return Object.fromEntries(entries) as Partial<Query>
  }

  function valueOf(name: keyof Query, text?: string): unknown {
    return typeof query[name] === 'boolean' ? /^(1|true)$/.test(text ?? '') || undefined : text
  }

  function tidyAddress(): void {
    const holds = ([name, value]: [string, unknown]) => isEqual(query[name as keyof Query], value)
    if (route.path !== path || applied.every(holds)) return
    const entries = Object.entries(route.query)
    const without = (key: string) => Object.fromEntries(entries.filter(([other]) => other !== key))
    const others = entries.filter(([key]) => isEqual(filtersOf(without(key)), filtersOf(route.query)))
    void router.replace({ path, query: Object.fromEntries(others), hash: route.hash })
  }

  watch(
    () => route.fullPath,
    () => {
      if (route.path !== path || isEqual(given(), applied)) return
      applied = given()
      if (applied.length) search(Object.fromEntries(applied) as Partial<Query>)
    },
  )
  return tidyAddress
}

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
