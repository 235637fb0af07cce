import { nextTick, onMounted, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { canLeaveAllForms } from '@/stores/unsavedForms'

/**
 * Does what a link asks for, such as `?create=1&customerId=7`, once: the keys leave the address before, so that neither a
 * reload nor the way back to the page asks again. The first key names the request; without a value there is none.
 */
export function useRouteRequest<Key extends string>(
  keys: readonly [Key, ...Key[]],
  follow: (values: Partial<Record<Key, string>>) => unknown,
  isMeant: (values: Partial<Record<Key, string>>) => boolean = namesRecord,
): void {
  const route = useRoute()
  const router = useRouter()
  const { path } = route

  function asked(): Partial<Record<Key, string>> | undefined {
    if (route.path !== path) return undefined
    const given = keys.flatMap((key) =>
      typeof route.query[key] === 'string' ? [[key, route.query[key]]] : [],
    )
    const values = Object.fromEntries(given) as Partial<Record<Key, string>>
    return values[keys[0]] && isMeant(values) ? values : undefined
  }

  async function followOnce(): Promise<void> {
    const values = asked()
    if (!values) return
    const rest = Object.entries(route.query).filter(([key]) => !(keys as readonly string[]).includes(key))
    // When another navigation comes first, the address it leads to is read anew.
    const failure = await router.replace({ path, query: Object.fromEntries(rest), hash: route.hash })
    // On the open page, it would take the place of what somebody is typing into.
    if (!failure && (await canLeaveAllForms())) await follow(values)
  }

  onMounted(() => nextTick(followOnce))
  watch(() => route.fullPath, followOnce, { flush: 'post' })
}

/** An `id` that is none stays in the address. */
const namesRecord = ({ id }: { id?: string }) => id === undefined || Boolean(Number(id))
